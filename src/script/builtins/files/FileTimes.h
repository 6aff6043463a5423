// The times of files, as structures for scripts hold them.
#pragma once

#include "platform/files/files.h"
#include "script/value/CwSValue.h"
#include "time/CuFileTime.h"

#include <span>

// Three dates, each with its time of day behind it: of the last change, of the creation and of the last access.
inline void CwSPutFileTimes (std::span<CwSValue, 6> places, const platform::FileTimes& times)
{
    std::size_t i = 0;
    for (const platform::FileTime time : {times.written, times.created, times.accessed})
    {
        const platform::FileTime local = CuToLocalFileTime (time);
        places[i++].SetDate (CuFileTimeDate (local));
        places[i++].SetTime (CuFileTimeTimeOnly (local));
    }
}
