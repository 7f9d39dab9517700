#include "gamedata/RecordLoading.h"

#include "SavedGames.h"
#include "core/Texts.h"
#include "gamedata/TextIds.h"

struct RecordLoading : SavedGames
{
    static LoadResult Load(const SaveRecord& record, const LoadOptions& options = {})
    {
        int calls = 0;
        LoadResult result{};
        LoadSaveRecord(record, options,
                       [&](LoadResult r)
                       {
                           result = r;
                           ++calls;
                       });
        EXPECT_EQ(calls, 1);
        return result;
    }

    /// Questions asked; each is answered with `answer`.
    static void AnswerWith(int button)
    {
        questions = 0;
        answer = button;
        AskPlayerHook =
            [](const std::string&, const std::vector<std::string>&, std::function<void(int)> answered)
        {
            ++questions;
            answered(answer);
        };
    }
    static inline int questions, answer;
};

TEST_F(RecordLoading, ReplaceOnlyWhatIsMissing)
{
    std::vector<std::byte> data(10, std::byte('a'));
    const SaveRecord record{"save(noassert)|Player Bob/profile", 41, data};
    EXPECT_EQ(Load(record), LoadResult::Done);
    EXPECT_TRUE(Exists("save/Player Bob/profile")) << "created again, with its folder";

    const std::string good = Read("save/Player Bob/profile");
    const std::pair<const char*, std::string> damaged[] = {
        {"a changed byte", "?" + good.substr(1)},
        {"cut", good.substr(0, 9)},
        {"empty", ""},
    };
    for (const auto& [what, content] : damaged)
    {
        Write("save/Player Bob/profile", content);
        EXPECT_EQ(Load(record, {.keepDamaged = true}), LoadResult::Unusable) << what;
        EXPECT_EQ(Load(record), LoadResult::Declined) << "nobody there to ask: " << what;
        AnswerWith(1);
        EXPECT_EQ(Load(record), LoadResult::Declined) << what;
        EXPECT_EQ(Read("save/Player Bob/profile"), content) << what;
        AnswerWith(0);
        EXPECT_EQ(Load(record, {.isStillWanted = [] { return false; }}), LoadResult::Declined)
            << "answered when the memory was another player's: " << what;
        EXPECT_EQ(Read("save/Player Bob/profile"), content) << what;
        questions = 0;
        EXPECT_EQ(Load(record), LoadResult::Done) << what;
        EXPECT_EQ(questions, 1) << what;
        EXPECT_EQ(Read("save/Player Bob/profile"), good) << what;
        AskPlayerHook = nullptr;
    }

    Write("save/Player Bob/profile", good);
    EXPECT_EQ(Load({"save(noassert)|nothing", 41, data}, {.askBeforeCreating = true}), LoadResult::Declined);
    EXPECT_FALSE(Exists("save/nothing"));
}

TEST_F(RecordLoading, AFailedSaveSaysWhatHelps)
{
    std::ifstream file(ScriptFolder().parent_path() / "text/English.msg", std::ios::binary);
    const std::string texts(std::istreambuf_iterator<char>(file), {});
    InstallTextTable(0, std::as_bytes(std::span(texts)));
    const std::string whenFull = LookupText(textFreeSpace), whenProtected = LookupText(textAllowWriting);
    WatchDisk(true);
    EXPECT_EQ(LookupSaveAdvice(), whenFull);
    platform::FileFaultHook = [](const char*, const std::string&)
    { return platform::FileError::AccessDenied; };
    EXPECT_EQ(LookupSaveAdvice(), whenProtected);
    platform::FileFaultHook = nullptr;
    EXPECT_EQ(LookupSaveAdvice(), whenFull) << "there was no room for more than an empty folder";
    EXPECT_FALSE(Exists("save/new"));
    InstallTextTable(0, std::as_bytes(std::span("\0\0\0"))); // none
}
