// The library beside its peers, as an application uses both.

void BenchObjects();
void BenchExceptions();
void BenchStrings();
void BenchMaps();
void BenchSearching();
void BenchFields();
void BenchRunning();
void BenchArrays();
void BenchSorting();

int main() {
  BenchObjects();
  BenchExceptions();
  BenchStrings();
  BenchMaps();
  BenchSearching();
  BenchFields();
  BenchRunning();
  BenchArrays();
  BenchSorting();
}
