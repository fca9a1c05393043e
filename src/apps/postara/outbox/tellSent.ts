import { toast } from '#core/ui/toast.tsx'
import { t } from '../texts/useMailLocale.tsx'
import type { sendNow } from './sendMail.ts'

/** Says what became of a letter. The mail server's yes is what "sent" means; one that is busy is asked again. */
export function tellSent({ status, refused }: Awaited<ReturnType<typeof sendNow>>): void {
  if (status === 'sent' && refused) toast.warning(t('send.partly'), { description: refused })
  else if (status === 'sent') toast.success(t('send.sent'))
  else if (status !== 'cancelled') toast.info(t('send.onItsWay'))
}
