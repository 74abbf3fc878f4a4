#pragma once

// On the selected model
void vn_dialogGetLattice(int branch);
void vn_dialogInfoLattice(int branch);
void vn_deactivateLattice(int branch);
void vn_resetLattice(int branch);
void vn_removeLattice(int branch);
