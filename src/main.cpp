#include <cstdio>

int main ()
{
    std::puts ("Velantis " VELANTIS_VERSION);
    return 0;
}
