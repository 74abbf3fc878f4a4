#pragma once

int vn_extrusion(); // extrudes the selected models, after a dialog; 1: done
