#include "script/engine/CwScriptProfiler.h"

#include "base/CuBytes.h"
#include "base/CuCrc.h"

#include <algorithm>
#include <map>

// The same name as the last time is the most likely one.
const std::string& CwScriptProfiler::Keep (std::string_view name, const std::string*& last)
{
    if (!last || *last != name)
    {
        const auto known = names_.find (name);
        last = known != names_.end () ? &*known : &*names_.emplace (name).first;
    }
    return *last;
}

CwScriptProfiler::Place& CwScriptProfiler::FindPlace (std::string_view file, std::uint32_t line)
{
    const std::string& name = Keep (file.empty () ? "?" : file, lastFile_);
    Place*& place = index_[&name][line];
    if (!place)
    {
        CuByteWriter bytes;
        bytes.Put (line);
        const std::uint32_t hash = CuCrc32 (CuCrc32NoCase (0, name), bytes.Data ());
        place = &places_.emplace_back (Place {&name, line, hash % buckets_, {}});
    }
    return *place;
}

void CwScriptProfiler::Add (std::string_view file, std::uint32_t line, int kind, std::string_view name,
                            std::uint64_t ticks)
{
    FindPlace (file, line).records.push_back ({kind, &Keep (name, lastName_), nextStep_++, ticks});
}

std::vector<CwScriptProfiler::Row> CwScriptProfiler::Report (int kinds, bool isSingle) const
{
    constexpr int details = CwSProfiled::Case | CwSProfiled::ForStart | CwSProfiled::FuncArg;
    if (!(kinds & CwSProfiled::Details))
        kinds &= ~details;

    // Within a bucket, the newest place first.
    std::vector<const Place*> places;
    for (const Place& place : places_)
        places.push_back (&place);
    std::ranges::reverse (places);
    std::ranges::stable_sort (places, {}, &Place::bucket);

    std::vector<Row> rows;
    for (const Place* const place : places)
    {
        std::map<std::pair<int, const std::string*>, std::size_t> known;
        for (const Record& record : place->records)
        {
            if (!(record.kind & kinds))
                continue;
            const auto [found, isNew] = known.try_emplace ({record.kind, record.name}, rows.size ());
            if (isNew || isSingle)
            {
                rows.push_back ({*place->file, place->line, record.kind, *record.name, record.step, record.ticks,
                                 record.ticks, record.ticks, 1});
                continue;
            }
            Row& row = rows[found->second];
            row.ticks += record.ticks;
            row.fastest = std::min (row.fastest, record.ticks);
            row.slowest = std::max (row.slowest, record.ticks);
            ++row.count;
        }
    }
    return rows;
}
