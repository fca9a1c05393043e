import { modelsOf } from '../_shared/ai/models.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { mailState } from '../_shared/mail/mailState.ts'
import { reply } from '../_shared/reply.ts'
import { superAdmin } from '../_shared/rights/superAdmin.ts'

/** By the setting without which each does nothing. */
const bySetting = {
  'File store': 'STORAGE_URL',
  DocuSign: 'DOCUSIGN_INTEGRATION_KEY',
  'Bank feeds': 'BANK_FEED_SECRET_ID',
  'Carrier tracking': 'EASYPOST_API_KEY',
}

/** Which outside services the system is connected to, and whether the mail server answers. */
export default async function checkIntegrations(request: Request, host: FunctionHost) {
  await superAdmin(request, host)
  const [mail, models] = await Promise.all([mailState(host.env), modelsOf(host)])
  const state = (isSet: boolean) => ({ status: isSet ? 'connected' : 'missing', detail: '' })
  return reply({
    integrations: [
      { name: 'Mail', ...mail },
      { name: 'AI models', ...state(models.length > 0) },
      ...Object.entries(bySetting).map(([name, key]) => ({ name, ...state(!!host.env(key)) })),
    ],
  })
}
