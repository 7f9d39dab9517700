#include "files/Mount.h"

#include "files/Archives.h"
#include "files/FolderChannel.h"
#include "files/LogFile.h"
#include "files/WrappingChannels.h"

static GameFolders folders;

const GameFolders& Folders()
{
    return folders;
}

void MountChannels(std::string baseFolder)
{
    if (!baseFolder.ends_with('/'))
        baseFolder += '/';
    folders.base = baseFolder;
    folders.data = baseFolder + "pcdata/";
    folders.music = folders.data + "music/";
    folders.video = folders.data + "videos/";
    folders.save = baseFolder + "save/";
    folders.ghost = baseFolder + "ghost/";
    folders.soundtracks = baseFolder + "soundtracks/";

    const struct
    {
        const char* name;
        const std::string& folder;
        int blockSize;
    } folderChannels[] = {
        {"data", folders.data, 65536},    {"stdio", folders.base, 1024},
        {"music", folders.music, 16384},  {"speech", folders.base, 16384},
        {"video", folders.video, 131072}, {"settings", folders.save, 16384},
        {"save", folders.save, 16384},    {"ghost", folders.ghost, 16384},
        {"replay", folders.save, 16384},  {"exe", folders.base, 16384},
        {"scripts", folders.base, 16384}, {"soundtracks", folders.soundtracks, 16384},
    };
    for (const auto& channel : folderChannels)
        RegisterChannel(std::make_unique<FolderFactory>(channel.name, channel.folder, channel.blockSize));

    RegisterChannel(std::make_unique<ChecksumFactory>("checksum"));
    RegisterChannel(std::make_unique<MemLoaderFactory>("cache"));
    RegisterChannel(std::make_unique<UnpackFactory>("lzss", PackMethod::Lzss));
    RegisterChannel(std::make_unique<UnpackFactory>("lzhuf", PackMethod::Lzhuf));

    // Paths without a root: loose files, or the archives of a packed game.
    CloseArkArchive();
    if (AnyFileMatches("data|rudoz_2004.ark"))
        RegisterChannel(std::make_unique<ArkFactory>("", "data(noassert)|"));
    else
        RegisterChannel(std::make_unique<FolderFactory>("", folders.data, 16384));

    StartLogFile();

    CreateDirectory("save(noassert)|");
    CreateDirectory("ghost(noassert)|");
}
