import { Copy } from 'lucide-react'
import { signingLink } from '#apps/inkseal/public.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { toast } from '#core/ui/toast.tsx'

/** For whoever didn't get their link by mail. */
export function SigningLinkButton({ signerId, name }: { signerId: string; name: string }) {
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(await signingLink(signerId))
      toast.success('Link copied')
    } catch (error) {
      toast.error((error instanceof Error && error.message) || 'The link could not be copied.')
    }
  }
  return (
    <IconButton icon={Copy} size="icon-sm" label={`Copy signing link of ${name}`} onClick={copy} />
  )
}
