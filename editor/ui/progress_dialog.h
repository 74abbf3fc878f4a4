#pragma once

// The bar for long commands whose length is known. part null: opens it; work null: closes it. percent: 0 to 100
void vn_progressShow(const char *work, const char *part, float percent);
