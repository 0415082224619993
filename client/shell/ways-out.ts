/** The pages of the web edition to which one leaves; other pages know the way there as `cmnLogOut`. */
export const goToAccounts = () => window.cmnLogOut();
export const goToSignIn = () => window.cmnLogOut('login');
export const goToLogOut = () => window.cmnLogOut('logout');
