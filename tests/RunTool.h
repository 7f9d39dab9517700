#pragma once
// The tools of the data workshop, as the build runs them.

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <string>

/// A file or folder of the build.
inline std::string BuildPath(const std::string& path)
{
    return std::string(std::getenv("BUILD_DIR")) + "/" + path;
}

/// What a tool complains about when called with these words, as in "texts SOURCES OUTPUT"; empty when it is content.
inline std::string RunTool(const std::string& words)
{
    FILE* const pipe = popen(('"' + BuildPath("tools/") + '"' + words + " 2>&1 >/dev/null").c_str(), "r");
    std::string complaint;
    for (int c; (c = std::fgetc(pipe)) != EOF;)
        complaint += char(c);
    const bool failed = pclose(pipe) != 0;
    EXPECT_EQ(failed, !complaint.empty()) << complaint;
    return complaint;
}
