#pragma once

#include <string>
#include <vector>

/// Requests for files. Set-up code collects them, and then each file is loaded once for all who want it:
///
///     requests.Add<LoadTextureRequest>("riders/textures/a.tex", rider.texture);
///     ...
///     requests.Process();
class LoadRequestList
{
public:
    /// `target` gets what Load(name) returns, at Process. Names match exactly.
    template <auto Load, class Result>
    void Add(std::string name, Result& target)
    {
        requests.push_back({std::move(name), &target,
                            [](const Request& request, const Request* earlier)
                            {
                                *static_cast<Result*>(request.target) =
                                    earlier ? *static_cast<Result*>(earlier->target) : Load(request.name);
                            }});
    }

    /// Serves the requests and empties the list.
    void Process();

private:
    struct Request
    {
        std::string name;
        void* target;
        /// Copies the result of an earlier request for the same file, or loads it.
        void (*serve)(const Request& request, const Request* earlier);
    };
    std::vector<Request> requests;
};
