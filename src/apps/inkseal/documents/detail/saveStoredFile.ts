import { messageOf } from '#core/data/errors.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { readAgreementFile } from '../../records/agreementFile.ts'

/** Saves a stored file under a name, once it is sure to be the one that was sent or signed. */
export async function saveStoredFile(
  address: string | null,
  name: string,
  success = 'Document downloaded',
): Promise<void> {
  if (!address) return void toast.error('No file attached to this document')
  try {
    saveFile(name, await readAgreementFile(address))
    toast.success(success)
  } catch (error) {
    toast.error('Failed to download document', {
      description: messageOf(error),
    })
  }
}
