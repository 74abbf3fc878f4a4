// Scenes with the same name are in the chapter itself, in folders below it and behind a link. Whatever is done to one
// of them, the others must stay complete.

#include <set>

#include "core/database/chapters.h"
#include "core/database/dbdir/manager_messages.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/scene_files.h"
#include "core/model/model.h"
#include "core/system/textlist.h"
#include "tests/sceneapi/databases.h"

namespace
{

// Builds databases in which four scenes are all called "shot", and describes a loaded scene as a
// short text. Comparing such texts from before and after an action shows whether a scene lost or
// swapped any models.
class Namesakes : public Databases
{
  protected:
    // Prefixes of the scene name, each with its slash. The empty one stands for the chapter
    // itself, and the index also sets the size of the box.
    const std::vector<std::string> folders = {"", "day/", "night/", "link/"};

    // Each scene gets a ball like all others, a box of its own size, and a model named after the scene's place.
    int makeScenes(const std::string &name)
    {
        const int database = makeDatabase(name.c_str());
        const std::string scenes = name + "/SCENES/", elsewhere = name + "_elsewhere";
        for (const std::string &folder : {scenes + "day", scenes + "night", elsewhere})
            std::filesystem::create_directory(path(folder));
        // The last folder is really outside the database and is reached only through this link.
        std::filesystem::create_directory_symlink(path(elsewhere), path(scenes + "link"));
        // Goes backwards so that the chapter itself comes last. Each scene is first saved there as
        // "shot" and then moved to its folder, which leaves the place free for the next one. Only
        // the scene with index 0 stays.
        for (size_t i = folders.size(); i-- > 0;) {
            QLN_Scene scene;
            EXPECT_EQ(0, QLN_sceneCreate(&scene));
            __VN_Model *box = VN_modelAllocate("box");
            // Sizes run from 2 to 5, so that a box taken from the wrong scene shows up although
            // the name is the same.
            box->scal.x = float(i + 2);
            for (__VN_Model *model :
                 {VN_modelAllocate("ball"), box, VN_modelAllocate(placeName(folders[i]).c_str())})
                add(scene, model);
            EXPECT_EQ(0, QLN_sceneSetName(&scene, "shot"));
            EXPECT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
            EXPECT_EQ(0, QLN_sceneDestroy(&scene));
            const std::string file = VN_findSceneFile(path(name), "shot");
            std::filesystem::rename(path(scenes + file), path(scenes + folders[i] + file));
        }
        return database;
    }

    // Drops the slash at the end: "day/" gives "in_day", and the empty prefix gives "in_".
    static std::string placeName(const std::string &folder)
    {
        return "in_" + folder.substr(0, folder.size() - !folder.empty());
    }

    // Returns the scene's models with the size of the box. "!" marks a model whose file is missing.
    static std::string load(int database, const std::string &name, QLN_Scene *scene)
    {
        // Made before loading, so the caller has a scene to destroy even if the result is "none".
        EXPECT_EQ(0, QLN_sceneCreate(scene));
        if (QLN_sceneLoad(&database, name.c_str(), scene) != 0)
            return "none";
        // The set sorts the names, so the text doesn't depend on the order in the chapter. The
        // scene in "day/" gives "ball box3 in_day ". Several missing models give a single "!".
        std::set<std::string> models;
        const VN_ElemList &list = vn_chapterOfKind(VN_elemDicts[scene->dictIndex], VN_CHAP_MODELS);
        for (int i = 0; i < list.nbElems; ++i) {
            const __VN_Model *model = vn_modelOf(list.elems[i]);
            const std::string name = list.elems[i]->listNode->name;
            models.insert(list.elems[i]->standIn || !model ? "!"
                          : name == "box"                  ? name + std::to_string(int(model->scal.x))
                                                           : name);
        }
        std::string text;
        for (const std::string &model : models)
            text += model + " ";
        return text;
    }

    // For callers that need only the text. The scene is destroyed again at once.
    std::string load(int database, const std::string &name)
    {
        QLN_Scene scene;
        const std::string models = load(database, name, &scene);
        QLN_sceneDestroy(&scene);
        return models;
    }

    // Loads and saves the scene again and again, with one more cone each time. As every round
    // starts from the file saved last, the final version has cone0 to cone5.
    void change(int database, const std::string &name)
    {
        for (int i = 0; i < 6; ++i) { // more versions than the database keeps
            QLN_Scene scene;
            load(database, name, &scene);
            add(scene, VN_modelAllocate(("cone" + std::to_string(i)).c_str()));
            EXPECT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
            QLN_sceneDestroy(&scene);
        }
    }

    // Moves a scene file with all that belongs to it from one database to another. The file is
    // given with its path below the SCENES chapter.
    void move(int from, int to, const std::string &file)
    {
        const TemporaryValue askNothing(VN_dbtStandalone, 1);
        VN_ChapIds ids;
        VN_ElemDict dicts[2];
        for (VN_ElemDict &dict : dicts) {
            VN_elemdictInit(&dict);
            VN_elemdictLoadChapters(&dict, &ids, /*isScene=*/0);
        }
        VN_DbInfo *source = VN_dbdir.dbs[from - 1], *target = VN_dbdir.dbs[to - 1];
        VN_ElemList *list = &dicts[0].chapters[chapters::scenes],
                    *targetList = &dicts[1].chapters[chapters::scenes];
        VN_dbSetChapter(source, "SCENES");
        VN_dbfilepathBuild(source);
        // Only the source dictionary is filled. The chapter and the path of the source must be set
        // before this.
        EXPECT_EQ(1, VN_dbMBuildElemDictFromName(file.c_str(), source, &dicts[0], list, chapters::scenes,
                                                 /*trySuffix=*/1));
        VN_Textlist *picked = VN_dbMBuildTextlistFromName(file.c_str());
        EXPECT_EQ(VN_DBM_SCENE_TRANSFERRED,
                  VN_dbMSceneFilesMoveDel(source, target, &dicts[0], &dicts[1], list, targetList, picked,
                                          /*copy=*/0, /*del=*/0, /*pics=*/0, /*scn=*/0, /*remote=*/0,
                                          /*ask=*/0, /*force=*/0, /*rename=*/0, nullptr));
        VN_textListDispose(&picked);
        for (VN_ElemDict &dict : dicts)
            VN_elemdictDispose(&dict, /*keepSelectedNodes=*/0);
    }
};

// Tries each action on each of the four scenes, which makes 16 rounds. Each round has a new
// database, so no round sees what another one did.
TEST_F(Namesakes, StayWholeWhateverIsDoneToOne)
{
    enum Action { SAVE, DELETE, MOVE, COPY_BACK };
    // Made once and used by all moves. It has scenes with the same names, so a moved scene always
    // meets a namesake.
    const int target = makeScenes("target");
    for (const Action action : {SAVE, DELETE, MOVE, COPY_BACK})
        for (size_t chosen = 0; chosen < folders.size(); ++chosen) {
            // The database name holds the action and the scene: moving "day/shot" happens in
            // "shots21".
            const std::string name = folders[chosen] + "shot",
                              folder = "shots" + std::to_string(action) + std::to_string(chosen);
            SCOPED_TRACE(folder + " " + name);
            const int shots = makeScenes(folder);
            // Texts of all four scenes before the action. They must be complete from the start, or
            // the comparison at the end would prove nothing.
            std::vector<std::string> before;
            for (const std::string &prefix : folders) {
                before.push_back(load(shots, prefix + "shot"));
                EXPECT_EQ(before.back().find('!'), std::string::npos);
                EXPECT_NE(before.back().find(placeName(prefix)), std::string::npos);
            }

            if (action == SAVE) {
                change(shots, name);
                EXPECT_NE(load(shots, name).find("cone5"), std::string::npos);
            } else if (action == DELETE) {
                EXPECT_EQ(0, QLN_sceneDelete(&shots, name.c_str(), /*sceneOnly=*/0)) << said();
            } else if (action == MOVE) {
                // The scene must have the same models and the same box size in the target as it
                // had at home.
                move(shots, target, VN_findSceneFile(path(folder), name));
                EXPECT_EQ(load(target, name), before[chosen]);
            } else { // into a database without folders, and back
                const int empty = makeDatabase((folder + "_empty").c_str());
                QLN_Scene scene;
                // The same loaded scene is saved to both databases in turn, so the second save
                // starts from a scene that was just stored elsewhere.
                load(shots, name, &scene);
                add(scene, VN_modelAllocate("cone"));
                EXPECT_EQ(0, QLN_sceneSave(&empty, &scene)) << said();
                EXPECT_EQ(0, QLN_sceneSave(&shots, &scene)) << said();
                QLN_sceneDestroy(&scene);
                for (const int database : {empty, shots})
                    EXPECT_NE(load(database, name).find("cone"), std::string::npos);
            }

            const bool isGone = action == DELETE || action == MOVE;
            if (isGone) { // with the files that no other scene uses
                // Looks for the model that only the chosen scene had. The dash and the dot around
                // the name keep "in_" from matching "in_day".
                for (const auto &file : std::filesystem::directory_iterator(path(folder) + "/MODELS"))
                    EXPECT_EQ(file.path().filename().string().find("-" + placeName(folders[chosen]) + "."),
                              std::string::npos)
                        << file.path();
            }
            // The chosen scene may have changed or gone. The other three must load exactly as
            // before.
            for (size_t i = 0; i < folders.size(); ++i)
                if (i != chosen) {
                    EXPECT_EQ(load(shots, folders[i] + "shot"), before[i]) << folders[i];
                }
        }
}

} // namespace
