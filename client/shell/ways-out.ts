/** Opens another page of the web edition: the account list, the sign-in or the page that logs out. */
export const goToAccounts = () => window.cmnLogOut();
export const goToSignIn = () => window.cmnLogOut('login');
export const goToLogOut = () => window.cmnLogOut('logout');
