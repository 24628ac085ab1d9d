import { parseDailyDocTitle } from '../titles'
import { MY_DAY_FOLDER } from './specialNames'

/** The day whose page a file is, as "yyyy-MM-dd": it lies in "My Day" and its name begins with a real date. */
export function dayOfFile(fileName: string, folderName: string): string | null {
  return folderName === MY_DAY_FOLDER ? (parseDailyDocTitle(fileName)?.dailyDoc ?? null) : null
}
