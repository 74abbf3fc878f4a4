#pragma once

#include <exception>
#include <string>

struct VN_RenControl;

// What the renderer tells while it works, and the ways out of it.

// Thrown by vn_fatal and by a user's stop, through everything up to VN_image, which leaves in order. Whoever calls
// what may end so outside a render catches it.
struct vn_RenderStopped : std::exception {
    const char *what() const noexcept override;
};

// Shows both texts as one for so many seconds, and throws
[[noreturn]] void vn_fatal(const char *text1, const char *text2, int seconds);

// The last one, empty at the start of a render. Without a screen they are printed
extern char VN_renMessage[1024];

// What the user should know of the pictures: told once a render, which goes on meanwhile
void VN_warning(const char *text);
void vn_forgetRenderMessages(); // a render begins

// How many frames of a sequence have been written, and where; nothing without a screen. withWarnings: and what VN_warning has
// told of them
void vn_tellWritten(const VN_RenControl &control, bool withWarnings = false);

// Asks the user whether to stop. 0 go on; a stop doesn't return, but for status 9, which gives 1. useStatusLine 1: the
// question stands there, else over the picture
int VN_voluntaryExit(int status, int useStatusLine);

// A host's: true gives up the picture under way. It is asked on the thread that renders, some twenty times a second. = null
extern bool (*VN_isPictureUnwanted)();

// Between lines and models; throws when the picture is given up. 1 the user asked for a stop, and then decided to go on; without
// a screen always 0
int vn_renInterruptPoll();
