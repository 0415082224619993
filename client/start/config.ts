/** Settings of the start page: where the accounts server and the update server are, and whose archives it installs. */
const server = location.origin;
Object.assign(window, {
  appConfig: { internet: true, accsrv: server, updates: `${server}/server/`, updateKey: UPDATE_KEY },
});

export {};
