/**
 * Settings of the start page: the addresses of the accounts server and of the app's archives. `internet` is always
 * true. This app doesn't read it, but pages that are installed separately do.
 */
const server = location.origin;
Object.assign(window, {
  appConfig: { internet: true, accsrv: server, updates: `${server}/server/` },
});

export {};
