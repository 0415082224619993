/** Style sheets are imported for the build, which puts them beside the page's script. */
declare module '*.css';
