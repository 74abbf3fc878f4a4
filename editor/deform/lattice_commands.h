#pragma once

// Commands on the lattices of the selected models. branch 1: on lattices of whole hierarchies

void vn_dialogGetLattice(int branch); // makes a lattice, or switches the existing one on again
void vn_dialogInfoLattice(int branch);
void vn_deactivateLattice(int branch);
void vn_resetLattice(int branch);
void vn_removeLattice(int branch);
