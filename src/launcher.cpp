#include "launcher/Launcher.h"

int main()
{
    return RunLauncher();
}
