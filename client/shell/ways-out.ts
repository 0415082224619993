/** Leaves this page for one of the web edition's own: the account list, the sign-in or the Log Out. */
export const goToAccounts = () => window.cmnLogOut();
export const goToSignIn = () => window.cmnLogOut('login');
export const goToLogOut = () => window.cmnLogOut('logout');
