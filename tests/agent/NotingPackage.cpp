// Stands in for the packages that the agent starts: notes its arguments in the file "note" of the user's
// home.

#include <cstdlib>
#include <fstream>

int main(int count, char** arguments) {
    std::ofstream note(std::getenv("NOTE"));
    for (int i = 1; i < count; ++i) note << '[' << arguments[i] << ']';
}
