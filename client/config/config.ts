/** Settings that only separately installed pages read. */
window.isMblApp = true;
window.appConfig = { internet: true };
