/*
 * Runs the page that lists the scene's textures and lets the host supply pictures for them.
 * display reads the tool's textures into the list and remembers which texture each line stands
 * for; the buttons translate selected lines through that table. Changes go straight to the tool,
 * without a copy or an Ok.
 */
#include "plugin/panel/texture_page.h"

#include <Xm/List.h>

#include <filesystem>

#include "core/system/latin.h"
#include "platform/viewkit/dialog.h"
#include "platform/viewkit/widgets.h"
#include "plugin/lumacast.h"
#include "plugin/panel/number_field.h"

void TextureGUI::create(Widget parent)
{
    setBaseWidget(vk::page(parent, name()));

    const Widget files = vk::frame(baseWidget(), "files", "Path for Temporary Texture Files");
    const Widget folder = vk::page(files, "formTexDirectory");
    const Widget label = vk::label(folder, "labelTexDirectoryName", "Directory");
    texDirectoryName = vk::textField(folder, "texDirectoryName", 20,
                                     "Where pictures from the host lie while a frame is rendered",
                                     [this] { return takeFolder(); });
    vk::layOutRow({label, texDirectoryName}, /*grows=*/1);

    const Widget scene = vk::frame(baseWidget(), "textures", "List of 2D Textures in Scene");
    const Widget page = vk::page(scene, "form");
    listTextures =
        vk::list(page, "listTextures", 10, "Those that have an input get its picture in place of their own");
    // Lets the user select several lines at once, which addSelected handles in one go.
    XtVaSetValues(listTextures, XmNselectionPolicy, XmEXTENDED_SELECT, nullptr);
    const Widget add = vk::button(page, "pBAddSelectedTextures", "Add Inputs for Selected",
                                  "Lets the host give these textures a picture", [this] { addSelected(); });
    const Widget remove = vk::button(page, "pBDeleteAllLegs", "Delete All Inputs",
                                     "All textures get their own pictures back", [this] { deleteInputs(); });

    vk::stack({files, scene}, /*grows=*/1);
    vk::stack({XtParent(listTextures), add, remove}, /*grows=*/0);
    display();
    show();
}

// Can be called before create, when it does nothing, and again whenever the textures may have
// changed.
void TextureGUI::display()
{
    if (!baseWidget())
        return;
    vk::setText(texDirectoryName, VN_utf8FromLatin(tool._textures._outputDir));

    std::vector<std::string> newLines;
    textures.clear();
    for (int texture = 0; texture < tool._textures.count(); texture++) {
        const auto name = tool._textures.GetTexName(texture), picture = tool._textures.OwnPicName(texture);
        if (name && picture) {
            const std::filesystem::path path = *picture; // folders are long and mostly the same
            // A texture "wood" with the picture /pics/oak.pic appears as "[wood]", then "oak.pic",
            // then "/pics", so that the file name stays visible in a narrow list.
            newLines.push_back(VN_utf8FromLatin("[" + *name + "]   " + path.filename().string() + "   " +
                                                path.parent_path().string()));
            textures.push_back(texture);
        }
    }
    // The table of texture numbers has been rebuilt by now even if the text is the same, so the
    // old lines lead to the current textures.
    if (newLines == lines)
        return; // keeps the selection

    lines = newLines;
    vk::setLines(listTextures, lines, lines.size());
}

// Stores the path in the encoding of the disk, while display and the message convert it to UTF-8.
// A folder that does not exist is refused and the former one stays in the tool.
bool TextureGUI::takeFolder()
{
    const std::string typed = VN_diskPath(vk::text(texDirectoryName));
    std::error_code ignored;
    if (!std::filesystem::is_directory(typed, ignored))
        return refuse("There is no folder " + VN_utf8FromLatin(typed));
    tool._textures._outputDir = typed;
    tool.setDirtyFlag();

    return true;
}

void TextureGUI::addSelected()
{
    // Selected lines are positions in the list and have to go through textures first. With nothing
    // selected the loop does nothing.
    for (const size_t line : vk::selected(listTextures))
        tool._textures.CreateLegForTexElemIndex(textures.at(line));
}

void TextureGUI::deleteInputs()
{
    // The question appears only if there are inputs to lose; a refusal returns before anything has
    // changed.
    if (tool.numLegs() > 0 &&
        !confirm("All textures get their own pictures back. Delete all inputs?", "Delete", baseWidget()))
        return;
    tool.clears++;
    tool._textures.DeleteAllLegs();
    tool.setDirtyFlag();
    display();
}
