// The smallest host: renders one frame of a scene and saves the picture.
//
//     first_host /data/films teaser.1-0.dsc 24 teaser.pic

#include <stdio.h>

#include "samples/hosts/scene_tool.h"

int main(int count, char **arguments)
{
    if (count != 5) {
        fprintf(stderr, "first_host DATABASE SCENE.1-0.dsc FRAME PICTURE.pic\n");
        return 2;
    }

    try {
        DevKit kit;
        const SceneTool scene = openScene(kit, arguments[1], arguments[2]);
        const float frame = strtof(arguments[3], nullptr);
        DK_IRect2 fullRect = scene.tool->defaultRect(frame);
        DK_Image image(fullRect);
        const bool isDone = scene.tool->render(frame, image, fullRect) && image.isFilled();
        return isDone && image.write(arguments[4], "vantor") ? 0 : 1;
    } catch (const std::exception &failure) {
        fprintf(stderr, "first_host: %s\n", failure.what());
        return 1;
    }
}
