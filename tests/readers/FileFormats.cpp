#include "readers/Readers.h"

#include "common/Packers.h"
#include "core/Scripts.h"
#include "core/SettingsLines.h"
#include "core/Texts.h"
#include "core/TweakVariables.h"
#include "files/AlignedStream.h"
#include "files/Archives.h"
#include "files/DataFiles.h"
#include "files/Mount.h"
#include "files/SaveRecords.h"
#include "files/WrappingChannels.h"

#include <fstream>

using Bytes = std::vector<std::byte>;

static Bytes ToBytes(std::string_view text)
{
    const auto* bytes = reinterpret_cast<const std::byte*>(text.data());
    return {bytes, bytes + text.size()};
}

static std::string Sentences()
{
    std::string text;
    for (int i = 0; i < 40; ++i)
        text += "line " + std::to_string(i * i) + " of the same text\n";
    return text;
}

static bool CanBeRead(const std::string& path)
{
    ChannelError error;
    ReadWholeFile(path, &error);
    return error == ChannelError::None;
}

// Packed files and archives

static bool ReadArchive(const std::string& path)
{
    RegisterChannel(std::make_unique<ArkFactory>("ark", "data(noassert)|"));
    CloseArkArchive();
    const std::string folder = path.substr(path.find('|') + 1, path.size() - path.find('|') - 5);
    bool good = true;
    for (const char* member : {"/a.txt", "/b.txt", "/c.txt", "/named.txt"})
        good &= CanBeRead("ark(noassert)|" + folder + member);
    return good;
}

static Bytes MakeArchive(PackMethod body)
{
    const Bytes text = ToBytes(Sentences());
    return WriteArchive({{"a.txt", text, PackMethod::Lzss},
                         {"b.txt", text, PackMethod::Lzhuf},
                         {"c.txt", ToBytes("short"), PackMethod::Stored},
                         {"named.txt", text, PackMethod::Stored, true}},
                        body);
}

static RegisterReader archive{{"archive.ark", [] { return MakeArchive(PackMethod::Stored); }, ReadArchive}};
static RegisterReader packedArchive{
    {"packed.ark", [] { return MakeArchive(PackMethod::Lzhuf); }, ReadArchive}};
static RegisterReader lzss{{"lzss", [] { return Pack(PackMethod::Lzss, ToBytes(Sentences())); },
                            [](const std::string& path) { return CanBeRead("lzss(noassert)|" + path); }}};
static RegisterReader lzhuf{{"lzhuf", [] { return Pack(PackMethod::Lzhuf, ToBytes(Sentences())); },
                             [](const std::string& path) { return CanBeRead("lzhuf(noassert)|" + path); }}};

// Texts

static Bytes MakeMessages()
{
    return ToBytes(std::string_view("\3\0\0\0\x0C\0\0\0\x0F\0\0\0\x14\0\0\0hi\0four\0%1 of %2", 33));
}
static bool ReadMessages(const std::string& path)
{
    if (!InstallTextTable(0, ReadWholeFile(path)))
        return false;
    size_t length = 0;
    for (TextId id = 0; id < 10; ++id)
        length += std::string(LookupText(id)).size();
    return length > 0;
}
static RegisterReader messages{{"texts.msg", MakeMessages, ReadMessages}};

static IntTweakVariable number{"test/readers/number", 0};
static VectorTweakVariable place{"test/readers/place", 0, 0, 0};
static FloatTweakList<4> curve{"test/readers/curve", 0, 1};
static StringTweakVariable<15> word{"test/readers/word", ""};

static Bytes MakeTweakFile()
{
    return ToBytes("# a comment\n"
                   "test/readers/number = 3 #! c: th 2 8\r\n"
                   "test/readers/place = (0 0 0) #! c: ca [1 2 3] [4 5 6]\n"
                   "test/readers/curve = 0.1 0.2 0.3\n"
                   "test/readers/word = gr\xC3\xBC\xC3\x9F dich\n");
}
static RegisterReader tweakFile{
    {"lines.params", MakeTweakFile, [](const std::string& path) { return LoadTweakFile(path); }, false}};

static Bytes MakeScript()
{
    return ToBytes("bikes = {\n"
                   "    fast = { name = 'Fast', power = 120.5, gears = { 1, 2, 3 }, _tweakable = true },\n"
                   "    slow = { name = \"Slow\", power = 0x10 },\n"
                   "}\n");
}
static bool ReadScript(const std::string& path)
{
    const Bytes text = ReadWholeFile(path);
    ScriptState script;
    const bool good = script.Run({reinterpret_cast<const char*>(text.data()), text.size()}, "test");
    script.PushKey("bikes");
    script.NextEntry(
        [](const Scripting::LuaObject&, const Scripting::LuaObject& bike)
        { return bike.GetField("name").GetString() == "none" || bike.GetField("gears").IsNil(); });
    script.Pop();
    return good;
}
static RegisterReader script{{"script.lua", MakeScript, ReadScript, false}};

// Saved data

static Bytes WithHash(std::string content)
{
    uint32_t hash = 0;
    for (const char c : content)
        hash = hash * 31 + uint8_t(c);
    content.append(reinterpret_cast<const char*>(&hash), 4);
    return ToBytes(content);
}
static RegisterReader checksummed{{"checksummed", [] { return WithHash("payload"); },
                                   [](const std::string& path)
                                   { return CanBeRead("checksum(noassert)|" + path); }}};

static bool ReadRecord(const std::string& path, std::span<std::byte> stream, bool shipped)
{
    Bytes data(100);
    ExecuteConfigLine("load/do_load = true");
    const RecordState state = ReadSaveRecord({path, 5, data, stream}, shipped);
    ExecuteConfigLine("load/do_load = false");
    return state == RecordState::Intact;
}
static const std::string recordContent = std::string("\5\0\x64\0\0\0", 6) + std::string(100, 'd');

static RegisterReader record{{"record", [] { return WithHash(recordContent); },
                              [](const std::string& path) { return ReadRecord(path, {}, false); }}};
static RegisterReader shippedRecord{{"shipped", [] { return ToBytes(recordContent); },
                                     [](const std::string& path) { return ReadRecord(path, {}, true); }}};

/// The second file of a record, whose first one is sound.
static bool ReadRecordStream(const std::string& path)
{
    const std::string main = path.substr(0, path.size() - 1);
    std::ofstream(Folders().data + main.substr(main.find('|') + 1), std::ios::binary) << recordContent;
    Bytes stream(50);
    return ReadRecord(main, stream, true);
}
static RegisterReader recordStream{{"stream_",
                                    []
                                    {
                                        return ToBytes(std::string("\5\0", 2) + std::string(52, '\0') +
                                                       std::string("\x32\0\0\0", 4) + std::string(50, 's'));
                                    },
                                    ReadRecordStream}};

static RegisterReader alignedStream{{"aligned", [] { return Bytes(38, std::byte(1)); },
                                     [](const std::string& path)
                                     {
                                         Bytes bytes = ReadWholeFile(path);
                                         AlignedStream stream(bytes);
                                         stream.Read<uint8_t>();
                                         stream.SetPosition(stream.Read<uint32_t>() & 4);
                                         stream.Read<Matrix3>();
                                         stream.Read<uint16_t>();
                                         return !stream.Overflowed();
                                     }}};
