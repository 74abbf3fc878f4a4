// Which effects are installed, and how their descriptions are read

#include <fstream>
#include <set>

#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "tests/opensyst/installed_effects.h"

class Descriptions : public InstalledEffects
{
  protected:
    // The list's first element is an empty head within the effect, so the commands begin at its
    // next. The same holds for the lists of menus and effects walked below.
    static std::vector<int> commandsOf(const custom_effect_list_struct *effect)
    {
        std::vector<int> types;
        for (const auto *command = effect->commands.next; command; command = command->next)
            types.push_back(command->type);
        return types;
    }
};

TEST_F(Descriptions, TheLatestVersionStandsInTheMenu)
{
    // Versions compare as numbers, with or without a plus: 12 is later than 3, and a name without
    // a version is the earliest. The last file names no menu and must not be registered at all.
    put("blur.cus", "Menu 2");
    put("blur.v3.cus", "Menu 2");
    put("blur.v+12.cus", "Menu 500"); // for another version of the system
    put("blur.v.cus", "Menu 2");      // no version: an effect named "blur.v"
    put("nowhere.cus", "Icon a b");
    scan();

    const auto find = [](const char *name) { return VN_cusStatusGetEffectByName(&VN_cusModel, name); };
    const custom_effect_list_struct *latest = find("blur.v+12");
    ASSERT_NE(nullptr, latest);
    for (const char *name : {"blur", "blur.v3", "blur.v+12"})
        EXPECT_EQ(latest, find(name)->latest) << name;
    const custom_menu_list_struct *menu = VN_cusModel.menus.next;
    while (menu && menu->menu != 2099)
        menu = menu->next;
    ASSERT_NE(nullptr, menu);
    // The range holds one element, so any_of merely runs the search once. The lambda returns the
    // effect found, or null at the end of the list.
    EXPECT_TRUE(std::any_of(&menu->effects, &menu->effects + 1, [=](const auto &first) {
        const custom_effect_list_struct *effect = first.next;
        while (effect && effect != latest)
            effect = effect->next;
        return effect;
    })) << "the Custom menu has it";
    EXPECT_EQ(find("blur.v"), find("blur.v")->latest);
    EXPECT_EQ(nullptr, find("nowhere"));

    // A second scan of the same folder must find the effects already there. A repeated entry would
    // be appended behind the latest, which was the last of its list.
    scan();
    EXPECT_EQ(nullptr, find("blur")->latest->next) << "registered twice";
}

TEST_F(Descriptions, EachNumberStandsForAMenuThatThereIs)
{
    std::set<std::string> menus;
    std::ifstream file("rsrc/ui/menus.txt");
    // Takes the word after "menu ", up to the next space. If there is none, the count is still
    // huge and the rest of the line is taken.
    for (std::string line; std::getline(file, line);)
        if (line.starts_with("menu "))
            menus.insert(line.substr(5, line.find(' ', 5) - 5));

    for (int number = 0; number < 30; ++number)
        put("any" + std::to_string(number) + ".cus", "Menu " + std::to_string(number));
    const std::string folder = effects();
    for (__VN_CustomStatus *module : vn_cusModules) {
        // The module looks into the test's folder for this round only. It gets a pointer into the
        // string, which therefore has to live outside the loop.
        const TemporaryValue here(module->folders, folder.c_str());
        VN_cusScan(module);
        // Negative numbers pass, as they need no entry in the file.
        for (const custom_menu_list_struct *menu = module->menus.next; menu; menu = menu->next)
            EXPECT_TRUE(menu->menu < 0 || menus.contains(std::to_string(menu->menu)))
                << module->name << " " << menu->menu;
    }
    // Removes the thirty files, so that a later scan of this folder doesn't find them.
    for (int number = 0; number < 30; ++number)
        std::filesystem::remove(effects() / ("any" + std::to_string(number) + ".cus"));
}

TEST_F(Descriptions, StandInTheMenuByTheirNames)
{
    // The files are made in a mixed order, so the order of creation can't pass for the sorted one.
    for (const char name : std::string("hcafgbed"))
        put(std::string("order_") + name + ".cus", "Menu 3");
    scan();
    std::string order;
    // Stops after the first menu that holds such effects; the letter is at index 6, behind
    // "order_".
    for (const custom_menu_list_struct *menu = VN_cusModel.menus.next; menu && order.empty();
         menu = menu->next)
        for (const custom_effect_list_struct *effect = menu->effects.next; effect; effect = effect->next)
            if (std::string(effect->name).starts_with("order_"))
                order += effect->name[6];
    EXPECT_EQ("abcdefgh", order);
}

TEST_F(Descriptions, SwitchesChooseTheCommand)
{
    // Ten lines give nine commands, because the one with "#" is skipped. The same word leads to
    // different commands by its switches: "Write" gives three, and "-g" counts only together with
    // "-matrix" here.
    custom_effect_list_struct *effect =
        install("switches", "Select hrc a\n"
                            "Write a f -matrix -g\nWrite a f -matrix\nWrite a f\n"
                            "Replace a f -all -n\nReplace a f -geometry\n"
                            "Savekey a f -hrc_t -s\n"
                            "# Write a f -tag\n"
                            "Message several words\nQuit\n");
    testing::internal::CaptureStderr();
    const int status = VN_cusLoadEffect(&VN_cusModel, effect);
    EXPECT_EQ("", testing::internal::GetCapturedStderr()) << "only some commands name a model";
    ASSERT_EQ(1, status);
    EXPECT_EQ((std::vector<int>{VN_CUS_SELECT_HIERARCHY, VN_CUS_WRITE_MATRIX_GLOBAL, VN_CUS_WRITE_MATRIX,
                                VN_CUS_WRITE, VN_CUS_REPLACE_ALL_NORMALS, VN_CUS_REPLACE_GEOMETRY,
                                VN_CUS_KEY_ALL_TRANSLATION, VN_CUS_MESSAGE, VN_CUS_QUIT}),
              commandsOf(effect));
    // The first Write names the model "a" and so must point to the Select that picks it.
    EXPECT_EQ(effect->commands.next, effect->commands.next->next->modelCommand);
}

TEST_F(Descriptions, TellTheUserWhatToPick)
{
    custom_effect_list_struct *effect =
        install("picks", "Select model a\nSelect spline b\nMessage Pick a lamp\nSelect model c\n");
    ASSERT_EQ(1, VN_cusLoadEffect(&VN_cusModel, effect));
    std::string prompts;
    for (const custom_command_list_struct *each = effect->commands.next; each; each = each->next)
        prompts += vn_cusIsSelect(each->type) ? vn_cusSelectPrompt(effect, each) + "|" : "";
    // A Message right before a Select takes the place of its prompt, so the third one is empty.
    EXPECT_EQ("Pick the model for \"a\"|Pick the spline for \"b\"||", prompts);
}

TEST_F(Descriptions, WhatIsRefusedCanBeMendedAndReadAgain)
{
    // Each text breaks one rule, such as a link name with a folder in it, a section without _END,
    // or commands of a program next to a link.
    const struct {
        const char *name, *text;
    } cases[] = {
        {"two_links", "_DYNAMIC_LINK\nLINKNAME a\nLINKNAME b\n_END\n"},
        {"path", "_DYNAMIC_LINK\nLINKNAME ../a\n_END\n"},
        {"open_end", "_DYNAMIC_LINK\nLINKNAME a\n"},
        {"both_forms", "_DYNAMIC_LINK\nLINKNAME a\nINIT_FUNCTION f\nCUSTOM_INIT_FUNCTION g\n_END\n"},
        {"program_too", "_DYNAMIC_LINK\nLINKNAME a\n_END\nProcess p program\n"},
        {"no_link", "_OPERATOR\nRES a MODELS GEOM N - -\nARG a MODELS GEOM 0 N - -\n_END\n"},
        {"text_twice", "_DESCRIPTION\na\n_END\n_DESCRIPTION\nb\n_END\n"},
    };
    for (const auto &[name, text] : cases) {
        custom_effect_list_struct *effect = install(name, text);
        EXPECT_EQ(-1, VN_cusLoadEffect(&VN_cusModel, effect)) << name;
        // The file is replaced, but the effect's record stays the same. Whatever the refused
        // reading left in it would disturb this one.
        put(std::string(name) + ".cus", "Menu 0\n_DYNAMIC_LINK\nLINKNAME a\n_END\n"
                                        "_OPERATOR\nOPTIONS: RANK=POST_IK PICK_TIME = PRE_POP\n"
                                        "RES a MODELS GEOM N - -\nARG a MODELS GEOM 0 N - -\n_END\n");
        ASSERT_EQ(1, VN_cusLoadEffect(&VN_cusModel, effect)) << name;
        // POST_IK is read as 100, and PRE_POP as picking before the dialog, with or without spaces
        // around the equals sign.
        EXPECT_EQ(100, effect->dsoData->rank) << name;
        EXPECT_EQ(0, effect->dsoData->picksAfterDialog) << name;
        // In the case "program_too" this shows that the Process command of the first reading is
        // gone.
        EXPECT_EQ(nullptr, effect->commands.next) << name;
    }
}
