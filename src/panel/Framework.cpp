// The framework's headers, read once for all rooms.
