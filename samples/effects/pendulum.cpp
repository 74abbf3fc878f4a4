// An effect with its own program: lets a model swing. For each frame, the program reads the time, the values of the
// dialog and the model's position, and writes the new position.

#include <cmath>
#include <iostream>
#include <map>
#include <string>

int main()
{
    double time;
    while (std::cin >> time) {
        std::map<std::string, double> values;
        for (std::string name; std::cin >> name && name != "_END";)
            if (name != "_DATA")
                std::cin >> values[name];

        double scaling[3], rotation[3], translation[3];
        for (auto *row : {scaling, rotation, translation})
            std::cin >> row[0] >> row[1] >> row[2];
        if (!std::cin)
            return 1;

        rotation[2] = values["swing"] * M_PI / 180 * std::cos(2 * M_PI * time / values["period"]);
        for (const auto *row : {scaling, rotation, translation})
            std::cout << row[0] << ' ' << row[1] << ' ' << row[2] << '\n';
        std::cout.flush();
    }
}
