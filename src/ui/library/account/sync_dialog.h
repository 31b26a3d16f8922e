// "Sync Library": asks the store which of the user's purchases his library lacks.
#pragma once

#include <cstdint>

class CVX_VornDownloadQueue;
class OnlineServices;

// True when the user wants some of them: those are in the queue then. `kinds` as the library's masks have them.
bool RunSyncLibraryDialog(OnlineServices& online, uint32_t kinds, CVX_VornDownloadQueue& missing);
