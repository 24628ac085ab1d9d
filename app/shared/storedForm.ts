/**
 * The form in which records and the texts of pages are stored and sent, named after the first version of the
 * application that writes it. Older versions would damage it, so once this one has synced an account, it lets them in
 * no more.
 *
 * Raise it with every change that an older version would not understand or would drop, and the version in
 * `package.json` and `package-lock.json` at least as far. `storedForm.test.ts` in `workers/database/sync` tells when.
 */
export const storedForm = '1.25.0'
