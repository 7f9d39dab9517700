#include "files/DataFiles.h"

#include "core/Format.h"
#include "core/Language.h"
#include "core/SettingsLines.h"
#include "core/Texts.h"
#include "files/Channels.h"

/// Settings, scripts and messages are read whole; a file that would fill the memory is none of them.
static std::string ReadText(Loader& loader)
{
    constexpr int longest = 64 << 20;
    if (loader.BytesLeft() > longest)
        loader.Fail();
    std::string text(size_t(loader.BytesLeft()), '\0');
    if (!text.empty())
        text.resize(loader.Read(text.data(), text.size()));
    return text;
}

void ReadTweakLines(Loader& loader, bool fromFile)
{
    ExecuteConfigText(ReadText(loader), fromFile);
}

bool LoadTweakFile(std::string_view path, bool fromFile)
{
    Loader loader(path);
    ReadTweakLines(loader, fromFile);
    return loader.Close();
}

std::unique_ptr<ScriptState> OpenScript(std::string_view name)
{
    const std::string path = FormatText("scripts/%s.%s.lua", std::string(name), GetLanguageName());
    auto script = std::make_unique<ScriptState>();
    Loader loader(path);
    if (loader.IsOpen())
        script->Run(ReadText(loader), path.c_str());
    return script;
}

bool LoadMessageFile(std::string_view folderSuffix, int table)
{
    Loader loader(FormatText("text%s/%s.msg", std::string(folderSuffix), GetLanguageName()));
    const std::string bytes = ReadText(loader);
    if (loader.Error() == ChannelError::None && !InstallTextTable(table, std::as_bytes(std::span(bytes))))
        loader.Fail();
    return loader.Close();
}
