#include "gamedata/Profiles.h"

#include "core/Format.h"
#include "core/Strings.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "gamedata/TextIds.h"

#include <algorithm>

bool (*LeaveSessionHook)(std::function<void()> left) = nullptr;

// Names and folders

bool IsProfileName(std::string_view name)
{
    constexpr size_t longest = 105;
    return IsFileName(name) && name.size() <= longest;
}

std::string ProfileFolder(std::string_view name)
{
    return "save(noassert)|Player " + std::string(name);
}

static std::string ProfilePath(std::string_view name)
{
    return ProfileFolder(name) + "/profile";
}

SavedProfiles FindSavedProfiles()
{
    SavedProfiles profiles;
    FileFinder folders("save(noassert)|Player *", true);
    while (const char* folder = folders.NextMatch())
        if (const std::string_view name = folder + std::strlen("Player "); IsProfileName(name))
            profiles.names.emplace_back(name);
    std::sort(profiles.names.begin(), profiles.names.end(),
              [](const std::string& a, const std::string& b)
              { return settings.CompareProfileNames(a.c_str(), b.c_str()) < 0; });
    profiles.hasMore = profiles.names.size() > SavedProfiles::maxNames;
    profiles.names.resize(std::min(profiles.names.size(), SavedProfiles::maxNames));
    return profiles;
}

bool IsProfileSaved(std::string_view name)
{
    FinishInterruptedSave(ProfilePath(name));
    return AnyFileMatches(ProfilePath(name));
}

std::string ProposeProfileName(std::span<const std::string> names)
{
    const std::string base = LookupText(textNewProfileName);
    const auto isTaken = [&](const std::string& name)
    {
        return std::any_of(names.begin(), names.end(),
                           [&](const std::string& other)
                           { return CompareTextNoCase(other.c_str(), name.c_str()) == 0; });
    };
    std::string name = base;
    for (int number = 1; isTaken(name); ++number)
        name = base + std::to_string(number);
    return name;
}

// Making and deleting

/// A damaged ghost stays behind.
static bool CopyGhosts(const std::string& fromFolder, const std::string& toFolder)
{
    for (int track = 0; track < trackCount; ++track)
        if (LoadGhostSlot(fromFolder, track) == GhostSlot::Ready &&
            !CopyGhostSlot(fromFolder, toFolder, track))
            return false;
    return true;
}

bool ReadProfile(const std::string& name, ProfileRecord& record)
{
    const auto bytes = std::as_writable_bytes(std::span(&record, 1));
    const bool isRead = IsLoadingEnabled() && ReadSaveRecord({ProfilePath(name), PlayerProfile::fileVersion,
                                                              bytes}) == RecordState::Intact;
    if (isRead)
        record.Check();
    return isRead;
}

bool CreateProfile(const std::string& name, const std::string& copyOf)
{
    if (!IsSavingEnabled() || !IsProfileName(name) || IsProfileSaved(name))
        return false;
    const auto record = std::make_unique<ProfileRecord>();
    const auto bytes = std::as_writable_bytes(std::span(record.get(), 1));
    record->career.Reset();
    if (!copyOf.empty())
    {
        if (!ReadProfile(copyOf, *record))
            return false;
        record->moreTimeTrialOptions = 0;
        record->career.SetNames(name.c_str());
        for (BestTime& best : record->bestTimes[0])
            best.isNew = 0; // whoever rode the lap will hear of it
    }
    CopyText(record->name, name);

    const std::string folder = ProfileFolder(name);
    const bool madeFolder = CreateDirectory(folder) == ChannelError::None;
    const bool made = (copyOf.empty() || CopyGhosts(ProfileFolder(copyOf), folder)) &&
                      WriteSaveRecord({ProfilePath(name), PlayerProfile::fileVersion, bytes});
    if (made)
        settings.ForgetBestLaps(name.c_str()); // a deleted profile may have left some
    else if (madeFolder)
        RemoveDirectoryTree(folder);
    return made;
}

bool DeleteProfile(const std::string& name)
{
    return IsProfileName(name) && RemoveDirectoryTree(ProfileFolder(name)) == ChannelError::None;
}

// Loading

/// Rows of the player's own rider name the slot, which may differ from last time.
static void NameSlot(ProfileRecord& record, int slot)
{
    const auto setSlot = [&](ResultTable& table)
    {
        for (ResultRow& row : table.rows)
            if (row.kind == ResultRow::Player)
                row.rider = slot;
    };
    for (CareerRecord& career : record.career.records)
    {
        for (auto* tables : {&career.qualifying, &career.races, &career.standings})
            std::for_each(tables->begin(), tables->end(), setSlot);
        setSlot(career.ratings);
    }
}

static void LoadPlayerProfile(PlayerProfile& player, const std::string& name, std::function<void()> finished)
{
    const LoadOptions options{.subject = FormatText("%s \"%s\"", LookupText(textProfile), name),
                              .askBeforeCreating = IsSavingEnabled()};
    CopyText(player.record.name, name);
    player.file.Load(ProfilePath(name), options,
                     [=, &player](bool good)
                     {
                         ProfileRecord& record = player.record;
                         record.Check();
                         CopyText(record.name, name); // the folder says whose profile it is
                         NameSlot(record, player.pad);
                         player.LoadKeptSetup();
                         player.file.MarkAsSaved();

                         settings.MoveProfileNameToFront(record.name);
                         for (int track = 0; good && track < trackCount; ++track)
                             settings.OfferBestLap(record.name, track, record.bestTimes[0][track].time);
                         finished();
                     });
}

// Signing in and out

static void Tell(TextId text, std::function<void()> read)
{
    if (AskPlayerHook)
        AskPlayerHook(LookupText(text), {}, [read = std::move(read)](int) { read(); });
    else
        read();
}

/// Saves what has changed and signs everybody out. What can't be saved would be lost, so the players are asked
/// first.
static void SaveAndSignOut(std::function<void()> gone)
{
    AutoSaveSettingsAndProfiles();
    const std::vector<PlayerProfile*> players = ActivePlayers();
    const bool saved = std::all_of(players.begin(), players.end(),
                                   [](PlayerProfile* player) { return player->file.SaveIfChanged(); });
    const auto resetProfiles = [=]
    {
        for (int slot = 0; slot < maxLocalPlayers; ++slot)
            GetPlayerProfile(slot).Reset();
        gone();
    };
    if (saved || !AskPlayerHook)
        return resetProfiles();
    AskPlayerHook(FormatText("%(s)s", LookupSaveAdvice(), LookupText(textLoseProgress)),
                  {LookupText(textLoseIt), LookupText(textTryAgain)},
                  [=](int button) { button == 0 ? resetProfiles() : SaveAndSignOut(gone); });
}

/// Why these players can't go on; NoText when they can.
static TextId FindRefusal(const std::vector<JoiningPlayer>& players, SignInRule rule)
{
    const bool allGuests = std::all_of(players.begin(), players.end(),
                                       [](const JoiningPlayer& player) { return player.name.empty(); });
    if (allGuests && IsSavingEnabled() && rule != SignInRule::AsBefore)
        return textProfileNeeded;
    if (rule == SignInRule::OnePlayer && players.size() != 1)
        return textOnePlayerNeeded;
    if (rule == SignInRule::SeveralPlayers && players.size() < 2)
        return textMorePlayersNeeded;
    return NoText;
}

static void NameGuests(const std::vector<JoiningPlayer>& players)
{
    std::vector<PlayerProfile*> guests;
    for (const JoiningPlayer& player : players)
        if (player.name.empty())
            guests.push_back(&GetPlayerProfile(player.pad));
    const std::string name = LookupText(textGuest);
    for (size_t i = 0; i < guests.size(); ++i)
        CopyText(guests[i]->record.name, guests.size() > 1 ? name + std::to_string(i + 1) : name);
}

/// Loads one profile after the other, since each may have a question for its player. The first player's comes last, so
/// that this player's name is the first one next time.
static void LoadProfiles(std::vector<JoiningPlayer> players, std::function<void(bool)> finished)
{
    if (players.empty())
        return finished(true);
    const JoiningPlayer player = players.back();
    players.pop_back();
    const auto loadNext = [=] { LoadProfiles(players, finished); };
    if (IsProfileName(player.name))
        LoadPlayerProfile(GetPlayerProfile(player.pad), player.name, loadNext);
    else
        loadNext();
}

static void SignIn(const std::vector<JoiningPlayer>& players, SignInRule rule,
                   std::function<void(bool)> finished)
{
    frontendGameType = FrontendGameType::None;
    if (const TextId refusal = FindRefusal(players, rule); refusal != NoText)
        return Tell(refusal, [=] { SignOutAllProfiles([=] { finished(false); }); });

    for (const JoiningPlayer& player : players)
        GetPlayerProfile(player.pad).signedIn = true;
    NameGuests(players);
    LoadProfiles(players, std::move(finished));
}

void SignInPlayerProfiles(const std::vector<JoiningPlayer>& players, SignInRule rule,
                          std::function<void(bool)> finished)
{
    SaveAndSignOut([=] { SignIn(players, rule, finished); });
}

void SignOutAllProfiles(std::function<void()> finished)
{
    const auto signOut = [=] { SaveAndSignOut(finished ? finished : [] {}); };
    if (!LeaveSessionHook || !LeaveSessionHook(signOut))
        signOut();
}

void AutoSaveSettingsAndProfiles()
{
    SaveSettingsIfChanged();
    for (PlayerProfile* player : ActivePlayers())
        player->file.SaveIfChanged();
}

// New best laps

std::optional<NewBestLap> TakeNewBestLap()
{
    for (PlayerProfile* player : ActivePlayers())
        for (int track = 0; track < trackCount; ++track)
            if (BestTime& best = player->record.bestTimes[0][track]; best.isNew)
            {
                best.isNew = 0;
                return NewBestLap{player, track, best.time};
            }
    return std::nullopt;
}
