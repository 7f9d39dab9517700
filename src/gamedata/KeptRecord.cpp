#include "gamedata/KeptRecord.h"

#include "core/Format.h"
#include "core/Texts.h"
#include "gamedata/TextIds.h"

#include <algorithm>

void (*SaveFailedHook)(const std::string& message) = nullptr;

/// Whether the file is there, or waits under its other name for a save to be finished.
static bool IsOnDisk(const std::string& path)
{
    return AnyFileMatches(path) || AnyFileMatches(path + ".ready");
}

void KeptRecord::Load(const std::string& newPath, const LoadOptions& options,
                      std::function<void(bool)> finished)
{
    Release();
    const bool existed = IsOnDisk(newPath);
    LoadOptions guarded = options;
    guarded.isStillWanted = [this, number = loadNumber] { return number == loadNumber; };
    LoadSaveRecord({newPath, version, memory}, guarded,
                   [=, this, number = loadNumber](LoadResult result)
                   {
                       if (number != loadNumber)
                           return;
                       // Without loading, the memory knows nothing of a file that exists; without saving,
                       // nothing is made where it is missing.
                       if (result == LoadResult::Done && (existed ? IsLoadingEnabled() : IsSavingEnabled()))
                           path = newPath;
                       finished(!path.empty());
                   });
}

bool KeptRecord::SaveIfChanged()
{
    if (path.empty() || std::equal(memory.begin(), memory.end(), saved.begin(), saved.end()))
        return true;
    if (const size_t slash = path.rfind('/'); slash != path.npos)
        CreateDirectory(path.substr(0, slash)); // somebody may have removed it
    const bool written = WriteSaveRecord({path, version, memory});
    if (written)
        MarkAsSaved();
    NoteFailure(!written);
    return written;
}

void KeptRecord::Release()
{
    ++loadNumber;
    path.clear();
    NoteFailure(false);
}

static int failingRecords = 0;

bool HasFailedSaves()
{
    return failingRecords > 0;
}

void KeptRecord::NoteFailure(bool failed)
{
    if (failed == failing)
        return;
    failing = failed;
    failingRecords += failed ? 1 : -1;
    if (failed && failingRecords == 1 && SaveFailedHook)
        SaveFailedHook(FormatText("%(s)s", LookupSaveAdvice(), LookupText(textSaveFailed)));
}
