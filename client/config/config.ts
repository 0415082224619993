/** Page settings. */
window.isMblApp = true;
window.appConfig = { internet: true };
