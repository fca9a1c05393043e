import { openFile } from '#core/files/openFile.ts'

/** Opens a document's file from a list outside the data room. */
export const openCompanyFile = (address: string): Promise<void> =>
  openFile(address, 'Could not open the file — try again from the Data Room.')
