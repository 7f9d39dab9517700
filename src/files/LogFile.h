#pragma once

/// From now on the log goes to "tarvex.log" in the base folder, which starts afresh. The file is closed after
/// each line, so that it is complete even when the program dies; only a LogBlock keeps it open.
void StartLogFile();
