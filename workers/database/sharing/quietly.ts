/** Like a change from the vault folder: the window and the cloud hear of it, and no file is written. */
export const quietly = { writeToDevice: false, updatedAt: false }
