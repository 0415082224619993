/** The media root: a folder of its own, beside the data root that holds the app. */
export const mediaRoot = 'media/Orvellium';
