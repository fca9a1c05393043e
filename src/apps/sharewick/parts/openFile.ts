import { openFile } from '#core/files/openFile.ts'

/** Opens a document's file from a list outside the data room. */
export const openCompanyFile = (address: string, name?: string): Promise<void> =>
  openFile(address, { name, failure: 'Could not open the file — try again from the Data Room.' })
