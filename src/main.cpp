#include "app/App.h"

int main(int argumentCount, char** arguments)
{
    return RunGame(argumentCount, arguments, "Linux build " COMMIT);
}
