/** Where Orvo keeps its data, below the folder in which each program of the user has its own. */

export const USER_DATA_FOLDER = 'orvo';
/** A checkout keeps away from the notes of the installed program, in one folder a profile. */
export const DEVELOPMENT_FOLDER = 'orvo-dev';
export const DEFAULT_PROFILE = 'default';
