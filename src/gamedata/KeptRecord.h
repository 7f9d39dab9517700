#pragma once
// A record that stays in memory while the game runs and has its file on the disk: the settings, a profile. It
// remembers what the file holds, so that only a change is written, and a change that could not be written is
// tried again with the next save.

#include "gamedata/RecordLoading.h"

class KeptRecord
{
public:
    KeptRecord(int16_t version, std::span<std::byte> memory) : version(version), memory(memory) {}
    KeptRecord(const KeptRecord&) = delete;
    ~KeptRecord() { Release(); }

    /// Fills the memory from the file, which is made when it is missing. `finished` learns whether memory and
    /// file belong together now. If they don't, or until then, the file is never written. A later Load or
    /// Release drops the answer.
    void Load(const std::string& path, const LoadOptions& options, std::function<void(bool good)> finished);
    /// What is in memory now counts as saved. To be called once loaded values are in their ranges.
    void MarkAsSaved() { saved.assign(memory.begin(), memory.end()); }
    /// False when there is a change that could not be written.
    bool SaveIfChanged();
    /// Lets go of the file.
    void Release();

    /// The file's channel path; empty while there is none.
    const std::string& Path() const { return path; }

private:
    void NoteFailure(bool failed);

    const int16_t version;
    const std::span<std::byte> memory;
    std::vector<std::byte> saved;
    std::string path;
    int loadNumber = 0;
    bool failing = false;
};

/// Called when a record can't be saved, but not again until all records are saved. It may be between two
/// modes of the game, where nothing can be shown: then the message has to wait. Filled by src/app/.
extern void (*SaveFailedHook)(const std::string& message);
/// Whether any change could not be written and is still waiting.
bool HasFailedSaves();
