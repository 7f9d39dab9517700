#include "app/App.h"
#include "app/SystemReport.h"

int main(int argumentCount, char** arguments)
{
    buildLabel = "Linux build " COMMIT;
    return RunGame(argumentCount, arguments);
}
