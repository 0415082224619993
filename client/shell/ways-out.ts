/** Opens another page of the web edition: the account list, the sign-in or the page that logs out. */

// `cmnLogOut` itself logs nobody out: it only opens the page. Without an argument, this is the account list.
export const goToAccounts = () => window.cmnLogOut();
export const goToSignIn = () => window.cmnLogOut('login');
export const goToLogOut = () => window.cmnLogOut('logout');
