// "Sync Library": asks the store which of the user's purchases his library lacks.
#pragma once

#include "library/databases.h"

class CVX_VornDownloadQueue;
class OnlineServices;

// True when the user wants some of them: those are in the queue then.
bool RunSyncLibraryDialog(OnlineServices& online, ContentTypes kinds, CVX_VornDownloadQueue& missing);
