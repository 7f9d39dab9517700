#include "ui/Screen.h"

void GoToScreen(std::shared_ptr<Screen> /*screen*/, ScreenResult /*finished*/, int /*pad*/) {}
void GoBack(int /*layer*/) {}
void CloseLayer(int /*layer*/) {}
void ShowAlert(const std::string& /*text*/, const std::vector<std::string>& /*buttons*/,
               ScreenResult answered)
{
    answered(0);
}
Screen* CurrentScreen(int /*layer*/)
{
    return nullptr;
}
bool IsScreenShown(uint32_t /*kinds*/)
{
    return false;
}
void InitScreens() {}
void UpdateScreens() {}
void DrawScreens() {}
