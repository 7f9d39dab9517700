// Links: common
// Makes everything that the game lets people hear:
//
//     sounds bank SOUNDS DATA      the wave bank and the settings of the engines
//     sounds music SCORE TARGET    a piece of music; sounds that it shares with others lie beside it
//
// What can't be made stops the build, with its file, line and reason.

#include "Band.h"
#include "Bank.h"

#include "common/Save.h"
#include "common/VorbisWriter.h"

#include <iostream>
#include <string>

int main(int argc, char** argv)
{
    const std::string task = argc > 1 ? argv[1] : "";
    if (argc != 4 || (task != "bank" && task != "music"))
    {
        std::cerr << "sounds bank SOUNDS DATA\nsounds music SCORE TARGET\n";
        return 2;
    }
    try
    {
        if (task == "bank")
            MakeBank(argv[2], argv[3]);
        else
        {
            const std::filesystem::path score = argv[2];
            Save(argv[3],
                 MakeVorbisFile(PlayScore(ReadScore(score), ReadAllSounds(score.parent_path())), 44100));
        }
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
