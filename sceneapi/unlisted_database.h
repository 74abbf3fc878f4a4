#pragma once

#include <stdlib.h>
#include <string.h>

#include <string>

#include "core/database/dbdir.h"

// A database that isn't in the list. It exists as long as this object does.
class UnlistedDatabase
{
  public:
    explicit UnlistedDatabase(const std::string &path)
    {
        VN_dbDatabaseDirPrepare(&list);
        db = VN_dbDirAddDatabase(&list, strdup("NONAME"), strdup(path.c_str()));
    }
    ~UnlistedDatabase()
    {
        VN_dbDatabaseDelete(&list, db, /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0, nullptr);
        free(list.dbs);
    }
    UnlistedDatabase(const UnlistedDatabase &) = delete;

    VN_DbInfo *db = nullptr;

  private:
    VN_DbDir list;
};
