// The framework's headers, read once for all modules.
