/**
 * Settings of the start page: the addresses of the accounts server and of the app's archives. `internet` is the same on
 * every page, and only separately installed pages read it.
 */
const server = location.origin;
Object.assign(window, {
  appConfig: { internet: true, accsrv: server, updates: `${server}/server/` },
});

export {};
