#pragma once

#include <string_view>

// All SQL statements of the catalog. "main" is the open shard, "shared" contains the pools of texts and names.
namespace orvessa::catalog_queries {

// Parameters: kind, locale, id, level, sublevel.
inline constexpr std::string_view Entities =
    "SELECT d.kind,d.id,d.level,d.sublevel,d.locale,d.category,t.value,description.value,COALESCE(n.complete,0),"
    "d.table_id,d.line\n"
    "FROM main.definitions d LEFT JOIN main.localized_names n ON n.kind=d.kind AND n.id=d.id AND n.level=d.level AND "
    "n.sublevel=d.sublevel AND n.locale=d.locale\n"
    "LEFT JOIN shared.texts t ON t.id=n.name_text LEFT JOIN shared.texts description ON "
    "description.id=n.description_text\n"
    "WHERE d.kind=? AND d.locale=? AND d.id=? AND d.level=? AND d.sublevel=? ORDER BY "
    "d.table_id,d.line,n.table_id,n.line";
inline constexpr std::string_view Localization =
    "SELECT n.table_id,n.line,p.fields_zlib FROM main.localized_names n\n"
    "LEFT JOIN main.parameters p ON p.table_id=n.table_id AND p.line=n.line\n"
    "WHERE n.kind=? AND n.locale=? AND n.id=? AND n.level=? AND n.sublevel=? ORDER BY n.table_id,n.line";

// Parameters: table, line.
inline constexpr std::string_view Resources =
    "SELECT f.value,n.value,r.role FROM main.resource_links r\n"
    "JOIN shared.field_names f ON f.id=r.field_id JOIN shared.resource_names n ON n.id=r.resource_id\n"
    "WHERE r.table_id=? AND r.line=? ORDER BY f.value,n.value,r.role";
inline constexpr std::string_view Parameters =
    "SELECT fields_zlib,warnings_json FROM main.parameters WHERE table_id=? AND line=?";

// Parameters: table, locale, index.
inline constexpr std::string_view Pool =
    "SELECT t.value FROM shared.string_pool p JOIN shared.texts t ON t.id=p.text_id\n"
    "WHERE p.table_id=? AND p.locale=? AND p.string_index=? AND p.complete=1 ORDER BY p.line";

}  // namespace orvessa::catalog_queries
