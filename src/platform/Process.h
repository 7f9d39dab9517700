#pragma once
// This process among the others: who runs it, how it shows messages and starts programs, and the names that
// only one process may hold.

#include <string>
#include <vector>

namespace platform
{
std::string UserName();
/// The two letters of the language that the user's locale names, such as "de"; "en" without one.
std::string UserLanguage();

/// Shows a message and waits until it is read; works without a window. A run without a display writes it to
/// standard error instead and goes on.
void ShowMessageBox(const char* title, const char* text);

/// Starts a program, which goes on when this one ends. Words are given to it as they are; no shell reads them.
/// A name without a '/' is looked for where the system has its programs.
bool StartProgram(const std::string& path, const std::vector<std::string>& words = {});

/// A name that one process at a time can hold. The system frees it when its holder ends, however it ends.
class NamedLock
{
public:
    NamedLock() = default;
    ~NamedLock() { Release(); }
    NamedLock(const NamedLock&) = delete;
    NamedLock& operator=(const NamedLock&) = delete;

    /// False when another process holds the name.
    bool Take(const char* name);
    void Release();

private:
    int file = -1;
};
}
