/** Settings of the start page: where the accounts server and the update server are. */
const server = location.origin;
Object.assign(window, {
  appConfig: { internet: true, accsrv: server, updates: `${server}/server/` },
});

export {};
