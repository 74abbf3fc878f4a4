#pragma once

// Lattices of the selected models. branch: of whole hierarchies

void vn_dialogGetLattice(int branch);
void vn_dialogInfoLattice(int branch);
void vn_deactivateLattice(int branch);
void vn_resetLattice(int branch);
void vn_removeLattice(int branch);
