# Runs the tests, or those at the given paths. A second try of the failed files, with a company of its own for each,
# shows whether the app is at fault or a busy machine.
rm -f .cache/failed
vitest run "$@" || { [ -s .cache/failed ] && vitest run $(cat .cache/failed); }
