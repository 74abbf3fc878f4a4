#pragma once

class vn_User;

vn_User *vn_editorUser(); // the user in front of the editor's screen
