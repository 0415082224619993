/** The global names that the scripts in this folder define for every page. */
declare global {
  /**
   * The addresses of the servers and other settings of this deployment. Separately installed pages read them, so their
   * names can't change.
   */
  interface OrvelliumConfig {
    /** 1: one process on one host plays every server; 2: test servers; 3: production. */
    mode: 1 | 2 | 3;
    /** "https://" */
    scheme: string;
    /**
     * The end of each server's address: ".orvellium.example" in "https://school.orvellium.example". The word before it,
     * "school", is the server's host label.
     */
    domain: string;
    /** Begins the name of each push topic, so that test servers have topics of their own. */
    topicPrfx: string;
    /** The host label of the file server that has a file, by the beginning of the file's name. */
    fsMap: Record<string, string>;

    // The address of each server, as "https://school.orvellium.example".
    /** The server that has the pages of the app. */
    ux: string;
    account: string;
    website: string;
    school: string;
    coaching: string;
    // Only separately installed pages use the next two.
    manage: string;
    web: string;
    /** The server that has the files of the open account. Undefined until an account has been opened. */
    file_server?: string;
    /** The server that answers the calls of the open account. Undefined until an account has been opened. */
    box_server?: string;

    // Folders with pages, at the server `ux`.
    ux_account: string;
    ux_coaching: string;
    ux_school: string;
    ux_manage: string;
    ux_app_updates: string;

    /** The folder of the file service, at `file_server`. */
    fs: string;

    // Folders of services, at `box_server`. Only `bx_website` is at the server `website`.
    bx_coaching: string;
    bx_school: string;
    /** For payments in schools, and for what teachers draw on photos of answers. */
    bx_orvell: string;
    bx_website: string;

    // The ends of the services' addresses, behind their folders: "/School".
    dwr_account: string;
    dwr_school: string;
    dwr_coaching: string;
    dwr_manage: string;
    dwr_website: string;
    dwr_orvell: string;
    dwr_file_server: string;

    /** Archives are installed only when this key signed them. */
    updateKey: string;
    /** The address of a video's page at the public video site, up to the video's id. */
    videoWatch: string;
    /** Whether students find the search and their recent topics on the learning page. */
    learnSearch: boolean;
    /** The address of the server with this host label. */
    serverAt(label: string): string;
    /** Sets all addresses. */
    init(): void;
  }
  interface Window {
    /** Whether the page runs in the app. Without `localStorage` it counts as a page outside the app. */
    isMblApp: boolean;
    /** Only separately installed pages read this. */
    appConfig: { internet: boolean };
    OVConfig: OrvelliumConfig;
    setCookie(name: string, value: unknown, days: number): void;
    getCookie(name: string): string;
    /** Sets `file_server` to the server with this host label. */
    setFileServer(label: string): void;
    /** Sets `box_server` to the server with this host label. */
    setBoxServer(label: string): void;
    /** The address of the file service that has this file. `fsMap` finds it by the beginning of the file's name. */
    getFileServer(file?: string): string;
    /** Opens the list of accounts; with "login" the sign-in page, with any other word the page that logs out. */
    cmnLogOut(target?: string): void;
    /**
     * The only institutes that this edition of the app shows. Empty when it shows all. `oType` is "S" for a school and
     * "C" for a coaching institute.
     */
    validOrgList: { orgId: string; oType: string }[];
    /** The name of the edition's style sheet. */
    validPrsnlCss: string;
    /** The edition's colour. */
    validPrsnlStatusBar: string;
    /** Whether this edition of the app shows an institute. */
    validateOrg(organisation: string | number, type: string): boolean;
  }
  /** The public key with which archives of the app are verified. The build sets it, and the constants below. */
  const UPDATE_KEY: string;
  /** True in the web edition, which runs from the server in a browser window; false in the app for phones. */
  const WEB: boolean;
  /** The hash of each file of the web edition's shell, by kind and name: "js-gallery". */
  const FILE_HASHES: Record<string, string>;
}

export {};
