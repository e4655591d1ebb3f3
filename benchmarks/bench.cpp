// The library beside its peers, as an application uses both.

void BenchObjects();
void BenchStrings();
void BenchMaps();
void BenchSearching();

int main() {
  BenchObjects();
  BenchStrings();
  BenchMaps();
  BenchSearching();
}
