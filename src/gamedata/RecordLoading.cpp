#include "gamedata/RecordLoading.h"

#include "core/Format.h"
#include "core/Texts.h"
#include "core/TweakVariables.h"
#include "gamedata/TextIds.h"
#include "platform/Window.h"

/// The next record that is there counts as damaged.
static BoolTweakVariable forceCorrupt{"load/force_corrupt", false};

void (*AskPlayerHook)(const std::string& message, const std::vector<std::string>& buttons,
                      std::function<void(int button)> answered) = nullptr;

static void Ask(const std::string& subject, TextId text, std::initializer_list<TextId> buttons,
                std::function<void(int button)> answered)
{
    if (!AskPlayerHook)
        return answered(int(buttons.size()) - 1);
    std::vector<std::string> labels;
    for (const TextId button : buttons)
        labels.push_back(LookupText(button));
    // The texts have room for two words about the record.
    AskPlayerHook(FormatText("%(%s%s)s", subject, "", LookupText(text)), labels, std::move(answered));
}

const char* LookupSaveAdvice()
{
    // In a write-protected folder nothing at all can be made, but on a full disk an empty folder can.
    const std::string folder = "save(noassert)|new";
    const ChannelError error = CreateDirectory(folder);
    RemoveDirectory(folder);
    return LookupText(error == ChannelError::None || error == ChannelError::DiskFull ? textFreeSpace
                                                                                     : textAllowWriting);
}

/// Makes the record from what is in memory.
static void CreateRecord(const SaveRecord& record, const std::function<void(LoadResult)>& finished)
{
    const size_t slash = record.path.find_last_of("/\\|");
    const std::string folder = record.path.substr(0, slash);
    const bool madeFolder =
        IsSavingEnabled() && record.path[slash] != '|' && CreateDirectory(folder) == ChannelError::None;
    if (WriteSaveRecord(record))
        return finished(LoadResult::Done);

    if (madeFolder)
        RemoveDirectory(folder);
    if (!AskPlayerHook)
        return finished(LoadResult::Unusable);
    // A game that could not save anything would only disappoint later.
    AskPlayerHook(FormatText("%(s)s", LookupSaveAdvice(), LookupText(textNoRoomToSave)),
                  {LookupText(textEndGame)}, [](int) { platform::RequestClose(); });
}

void LoadSaveRecord(const SaveRecord& record, const LoadOptions& options,
                    std::function<void(LoadResult)> finished)
{
    const bool isForced = forceCorrupt && IsLoadingEnabled() && AnyFileMatches(record.path);
    const RecordState state = isForced ? RecordState::Damaged : ReadSaveRecord(record, options.shipped);
    if (isForced)
        forceCorrupt.SetValidated(false);
    const bool isMissing = state == RecordState::Missing;
    if (state == RecordState::Intact)
        finished(LoadResult::Done);
    else if (options.keepDamaged)
        Ask(options.subject, textRecordUnusable, {}, [finished](int) { finished(LoadResult::Unusable); });
    else if (isMissing && !options.askBeforeCreating)
        CreateRecord(record, finished);
    else
        Ask(options.subject, isMissing ? textRecordMissing : textRecordDamaged, {textYes, textNo},
            [=](int button)
            {
                if (button == 0 && (!options.isStillWanted || options.isStillWanted()))
                    CreateRecord(record, finished);
                else
                    finished(LoadResult::Declined);
            });
}
