import { normalizeCurrencyCode } from '#lib/currency.ts'
import { localToday } from '#lib/day.ts'
import { viewPersonEquity } from '#lib/equity/personEquity.ts'
import { type EquityLink, personRows } from '../_shared/equity/personRows.ts'
import { signDocument } from '../_shared/equity/signDocument.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { visitor } from '../_shared/outside/visitor.ts'
import { reply } from '../_shared/reply.ts'

/** One person's own equity and papers, for all pages of the portal. */
export default openToOutsiders(async (request, host) => {
  const person = await personRows(host, await visitor<EquityLink>(request, host, 'equity'))
  return reply({
    company: {
      name: person.company,
      currency: normalizeCurrencyCode(person.currency) ?? 'USD',
      region: person.region,
      logoUrl: person.logo_url,
      brandColor: person.brand_color,
    },
    ...viewPersonEquity(person, localToday()),
    documents: person.documents.map((document) =>
      signDocument(host, person.workspace_id, document),
    ),
  })
})
