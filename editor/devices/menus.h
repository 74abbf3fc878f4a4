#pragma once

void VN_channelMenuInit();                     // check marks of the channel menus, from the channel setup
void VN_channelMenuSet(int menuId, int entry); // a click on one of them
