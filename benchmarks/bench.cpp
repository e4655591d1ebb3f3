// The library beside its peers, as an application uses both.

void BenchObjects();
void BenchExceptions();
void BenchStrings();
void BenchLoops();
void BenchMaps();
void BenchSearching();
void BenchFields();
void BenchEntries();
void BenchNumberTexts();
void BenchRunning();
void BenchArrays();
void BenchSorting();
void BenchValues();
void BenchDictionaries();
void BenchPlugins();
void BenchVariants();
void BenchPorts();
void BenchDebugging();
void BenchStreams();
void BenchVolumes();
void BenchDatabaseFiles();
void BenchDatabases();

// All benchmarks share one process, so they also share what earlier ones leave behind.
// BenchDatabaseFiles aborts the process when a result is wrong; as it comes last, the others have
// run by then, and Report has flushed each line.
int main() {
  BenchObjects();
  BenchExceptions();
  BenchStrings();
  BenchLoops();
  BenchMaps();
  BenchSearching();
  BenchFields();
  BenchEntries();
  BenchNumberTexts();
  BenchRunning();
  BenchArrays();
  BenchSorting();
  BenchValues();
  BenchDictionaries();
  BenchPlugins();
  BenchVariants();
  BenchPorts();
  BenchDebugging();
  BenchStreams();
  BenchVolumes();
  BenchDatabases();
  BenchDatabaseFiles();
}
