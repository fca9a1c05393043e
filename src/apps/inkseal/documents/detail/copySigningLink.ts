import { messageOf } from '#core/data/errors.ts'
import { toast } from '#core/ui/toast.tsx'
import { signingLink } from '../../records/signingLink.ts'

/** Takes a signer's link to the clipboard, for the sender to hand over. Tells how it went. */
export async function copySigningLink(signerId: string | undefined): Promise<void> {
  if (!signerId) return void toast.error('A signing link is not available yet')
  try {
    await navigator.clipboard.writeText(await signingLink(signerId))
    toast.success('Signing link copied to clipboard')
  } catch (error) {
    toast.error('A signing link is not available yet', {
      description: messageOf(error),
    })
  }
}
