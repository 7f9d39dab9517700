#include "files/LoadRequests.h"

#include <algorithm>
#include <functional>

void LoadRequestList::Process()
{
    // A loader may add requests of its own; they wait for the next Process().
    std::vector<Request> served = std::move(requests);
    requests.clear();
    std::stable_sort(served.begin(), served.end(),
                     [](const Request& a, const Request& b)
                     { return a.name != b.name ? a.name < b.name : std::less<>()(a.serve, b.serve); });
    const Request* earlier = nullptr;
    for (const Request& request : served)
    {
        const bool same = earlier && earlier->name == request.name && earlier->serve == request.serve;
        request.serve(request, same ? earlier : nullptr);
        earlier = &request;
    }
}
