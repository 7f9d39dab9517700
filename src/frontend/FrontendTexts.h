#pragma once
// The texts of this folder. The message files hold them under these numbers.

#include "gamedata/TextIds.h"

// Main menu and extras

constexpr TextId textSinglePlayer = 205, textMultiplayer = 177, textOptions = 665, textExtras = 1710,
                 textQuit = 149;
constexpr TextId textQuitQuestion = 1900, textStay = 1901, textChangeProfile = 1956;

// Who plays

constexpr TextId textChooseProfile = 892, textExit = 891, textContinue = 889;
constexpr TextId textNewProfile = 188, textDelete = 192;
constexpr TextId textNotSaved = 1049;       ///< a profile whose file is missing
constexpr TextId textTooManyProfiles = 189; ///< %1 is how many
constexpr TextId textMakeRoom = 190, textNoRoomForProfile = 191;
constexpr TextId textJoin = 911;
constexpr TextId textWhoRides = 1014, textOneRiderOnly = 1015, textSeveralRiders = 1016;
constexpr TextId textDeleteQuestion = 215; ///< %1
constexpr TextId textNewGame = 497;
constexpr TextId textCopyOf = 1902;         ///< %1 is another profile
constexpr TextId textProfileIsMade = 1903;  ///< %1 is its name, %2 how to ride
constexpr TextId textProfileExists = 1904;  ///< %1
constexpr TextId textProfileNotMade = 1905; ///< %1; %2 is LookupSaveAdvice()
constexpr TextId textHowToRide = 1909;      ///< what accelerates, brakes and steers

// Single player

constexpr TextId textQuickRace = 201, textCareer = 202, textTimeTrial = 203, textRidingSchool = 204,
                 textMinigames = 1017;
constexpr TextId textNotAvailable = 1906; ///< why something is locked

// Race options

constexpr TextId textStart = 132, textTrack = 133, textChooseTrack = 1711, textRider = 134, textClass = 1466,
                 textDifficulty = 130, textLaps = 131, textMoreOptions = 1713;
constexpr TextId textPlayerOptions = 135;
constexpr TextId textWeather = 1712;
constexpr TextId textMetres = 1528;
constexpr TextId textCorners = 940; ///< %1

// Back in the menus

constexpr TextId textNewBestLap = 1907;       ///< on %1: %2
constexpr TextId textPlayerNewBestLap = 1908; ///< of %1 on %2: %3

// Options

constexpr TextId textPlayerOptionsTitle = 772, textSoundOptions = 900;
constexpr TextId textOff = 993, textOn = 994;
constexpr TextId textPressFirst = 1090;
constexpr TextId textControls = 1910;
constexpr TextId textNames = 1912, textNamesOff = 1913, textNamesOfPlayers = 1914, textNamesOfAll = 1915;
constexpr TextId textSpeeds = 1916, textKilometresAnHour = 1728, textMilesAnHour = 1729;
constexpr TextId textSplitScreen = 176, textAboveEachOther = 1917, textSideBySide = 1918;

constexpr TextId textGears = 436, textAutomaticGears = 734, textManualGears = 735, textPowerslide = 341,
                 textRumble = 773;
constexpr TextId textPowerslideHelp = 1963;
constexpr TextId textFirstPlayerInMenus = 1964; ///< why a row is locked
constexpr TextId textReset = 1919, textResetControls = 1920;

constexpr TextId textBikeSetup = 136, textBikeSetupTitle = 324, textStandard = 223, textNewSetup = 328,
                 textNameSetup = 329, textOverwriteSetup = 1514;
constexpr TextId textLoadSetup = 1921, textSaveSetup = 1922, textLoseSetup = 1958;
constexpr TextId textTyreHelp = 1959, textSuspensionHelp = 1960, textRakeHelp = 1961, textGearHelp = 1962;
constexpr TextId textFrontTyre = 1923, textRearTyre = 1924, textSoft = 1925, textMedium = 1926,
                 textHard = 1927;
constexpr TextId textFrontSuspension = 1928, textRearSuspension = 1929, textRake = 1930;
constexpr TextId textGearbox = 339, textOwnGearbox = 1931, textFinalDrive = 1932;
constexpr TextId textGear = 1933; ///< %1

constexpr TextId textMusic = 768, textMusicTitle = 899, textGameMusic = 894, textAllTracksMusic = 1934;
constexpr TextId textEffectsVolume = 1935, textMenuMusicVolume = 1936, textRaceMusicVolume = 1937,
                 textSpeechVolume = 1938, textMusicInMenus = 1939;

// More options before a race

constexpr TextId textSkillPoints = 182, textEditRider = 183;
constexpr TextId textGhostOption = 178, textLoadGhost = 179, textOwnBestLap = 1940, textBestLapOfRace = 1941;
constexpr TextId textNoGhost = 184, textGhostIsReady = 185; ///< %1 is the track

// Extras

constexpr TextId textReplays = 214, textUnlockables = 1942, textCredits = 1943, textPublisherPages = 128;
constexpr TextId textScanning = 1023, textNoReplays = 1944;
constexpr TextId textEverythingUnlocked = 1019;
constexpr TextId textCreditPublisher = 1945, textCreditStudio = 1946, textCreditFont = 1947,
                 textCreditLibraries = 1948, textCreditThanks = 1949;

// The music mode

constexpr TextId textMusicShow = 932, textMusicShowKeys = 933, textMusicShowQuestion = 1950;

// Several players

constexpr TextId textJoinByAddress = 174, textFindGame = 175, textHostGrandPrix = 775, textHostExtreme = 1095;
constexpr TextId textNeedsController = 1965; ///< why the screen can't be shared
constexpr TextId textAddressTitle = 2034, textNobodyAnswers = 870, textPortsTaken = 2036;
constexpr TextId textLocalGames = 874, textHostGame = 233, textNoGameFound = 882, textHostInstead = 878,
                 textSearchAgain = 876, textSearchHint = 873;
constexpr TextId textSearching = 2033, textJoining = 2032;
constexpr TextId textGameNow = 871, textGameIsRacing = 732, textGameWaits = 733, textGamePlayers = 872;

constexpr TextId textGameType = 526, textLoadPreset = 518, textSavePreset = 523, textStuntScores = 516;
constexpr TextId textNewPreset = 834, textPresetName = 832, textOverwritePreset = 1515;
constexpr TextId textFirstPresetName = 831; ///< %1
constexpr TextId textRaces = 655, textRaceLaps = 661, textComputerRiders = 654, textCollisions = 232,
                 textScoring = 670, textWithout = 692;
constexpr TextId textFirstTrackOrder = 2000; ///< 3 names
constexpr TextId textNoWrongWayHits = 2003, textFullDistance = 2004;
constexpr TextId textGrid = 2005, textByLastResult = 2006, textByQualifying = 2007, textByPoints = 2008,
                 textByLastResultReversed = 2009, textByPointsReversed = 2010;
constexpr TextId textTagRules = 2015;
constexpr TextId textQualifyingMinutes = 2019, textMinutes = 662;
constexpr TextId textFirstStuntScore = 2020; ///< 11 names, in the order of the page
constexpr TextId textFirstWeather = 1740;    ///< 5 names

constexpr TextId textStartRace = 669, textLeaveLobby = 667, textJoinRace = 711, textTalk = 2031;
constexpr TextId textLeaveGameQuestion = 1512, textCloseGameQuestion = 1513;
constexpr TextId textStartQuestion = 1097, textOthersRace = 676, textOthersChoose = 675,
                 textOthersReturn = 677;
constexpr TextId textYourAddress = 1096;
constexpr TextId textMirrored = 663, textReversed = 668;
constexpr TextId textLeaderAt = 230;     ///< lap %1, hundredths %2, of %3
constexpr TextId textTimeLeft = 231;     ///< %1 minutes, %2 seconds
constexpr TextId textRaceIsOn = 703;     ///< join it?
constexpr TextId textRaceIsOnAt = 704;   ///< the same; %1 says how far it is
constexpr TextId textOnlyToWatch = 2037; ///< appended to it
constexpr TextId textJoinAnswer = 705, textStayAnswer = 710;
constexpr TextId textGameHasEnded = 714;

constexpr TextId textLobbyOptions = 684, textPlayers = 680, textNextTrack = 682, textLobbyRider = 681,
                 textLobbyGameType = 678, textResetScores = 530, textResetScoresQuestion = 529;
constexpr TextId textNobodyElse = 576, textDisconnect = 571, textMakeCommentator = 587, textBackOnBike = 588,
                 textCommentates = 589, textPlayersTitle = 591;
constexpr TextId textDisconnectQuestion = 560; ///< %1

// Videos and picture effects

constexpr TextId textVideos = 1951, textPictureEffects = 1952, textPictureEffect = 1630;
constexpr TextId textWireframe = 1953, textMirroredTrack = 1954, textReverseTrack = 1955;

// The career's championship

constexpr TextId textRound = 1957, textCareerDifficulty = 39, textPosition = 212;
