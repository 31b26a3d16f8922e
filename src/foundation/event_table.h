// The notices of the places where files can lie: one table for each cloud drive, one for files held in memory.
#pragma once

#include "foundation/event.h"
#include "foundation/file_path.h"

#include <array>

struct EventTable {
    std::array<TVX_Event<void*>, 7> events;

    void ClearAll()
    {
        for (TVX_Event<void*>& event : events)
            event.Clear();
    }
};

// Tables belong to whoever offers the place; what isn't offered has none.
struct EventTableSet {
    EventTable* dropbox = nullptr;
    EventTable* google_drive = nullptr;
    EventTable* sky_drive = nullptr;
    EventTable* memory = nullptr;

    void ClearAll()
    {
        for (EventTable* table : {dropbox, google_drive, sky_drive, memory}) {
            if (table)
                table->ClearAll();
        }
    }

    EventTable* GetForPath(const CVX_FilePath* path) const // null for local files
    {
        switch (path ? path->GetStorageKind() : StorageKind::Local) {
        case StorageKind::Dropbox: return dropbox;
        case StorageKind::GoogleDrive: return google_drive;
        case StorageKind::SkyDrive: return sky_drive;
        case StorageKind::Memory: return memory;
        case StorageKind::Local: break;
        }
        return nullptr;
    }
};
