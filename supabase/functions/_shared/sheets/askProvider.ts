import { z } from 'zod'
import type { EnrichmentProvider } from '#lib/databases/enrichmentProviders.ts'
import { type DatabaseProperty, selectOptions } from '#lib/databases/model.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { askModel } from '../ai/askModel.ts'
import type { Payer } from '../ai/spend.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { withoutElements } from '../withoutElements.ts'

export interface Question {
  provider: EnrichmentProvider
  /** The row's input, a column on each line. */
  input: string
  /** The values alone, for providers that look for an address or a number among them. */
  values: readonly string[]
  instructions: string
  target: DatabaseProperty
  payer: Payer
  onCost: (usd: number) => void
}

const tasks: Record<string, string | undefined> = {
  ai_research: 'Answer from the web pages in the input.',
  ai_search: 'Find what is asked for on the web pages in the input.',
  ai_pattern:
    "Work out the person's most likely e-mail address from their name and their company's domain, by the usual patterns.",
  ai_classify: 'Say which category the input belongs to.',
  ai_extract: 'Take out of the input what is asked for, as it is written there.',
  ai_generate: 'Write the text that is asked for, based on the input.',
  ai_summarize: 'Summarize the input in one or two sentences.',
  ai_sentiment: 'Say whether the input sounds Positive, Neutral or Negative.',
  ai_verify: 'Check whether the input agrees with itself and with what is asked. Answer Yes or No.',
}

const emailShape = /[^\s@,;<>]+@[^\s@,;<>]+\.[a-z\d-]{2,}/i
const domainShape = /^(?:https?:\/\/)?((?:[a-z\d](?:[a-z\d-]*[a-z\d])?\.)+[a-z]{2,})(?:[/:?#].*)?$/i

const domainIn = (values: readonly string[]) =>
  values.map((value) => domainShape.exec(value.trim())?.[1]).find(Boolean)

const verdict = (isValid: boolean, { type }: DatabaseProperty) =>
  type === 'checkbox' ? String(isValid) : isValid ? 'Valid' : 'Invalid'

const readable = (html: string) =>
  withoutElements(html, 'script', 'style', 'svg', 'noscript')
    .replace(/<[^<>]+>/g, ' ')
    .replace(/\s+/g, ' ')
    .slice(0, 20_000)

async function readPages(host: FunctionHost, values: readonly string[]): Promise<string> {
  const addresses = values.flatMap((value) => {
    const text = value.trim()
    if (!domainShape.test(text)) return []
    return /^https?:/i.test(text) ? text : `https://${text}`
  })
  if (!addresses.length) throw new Error('The row names no web address to read.')
  const pages = await Promise.all(
    addresses.slice(0, 3).map(async (address) => {
      const page = await outgoingFetch(host, address, { timeLimit: 20_000, sizeLimit: 3_000_000 })
      if (!page.ok) throw new Error(`${address} answered ${page.status}.`)
      return `${address}:\n${readable(await page.text())}`
    }),
  )
  return pages.join('\n\n')
}

const answer = z.object({ value: z.string().nullable() })

async function askAi(host: FunctionHost, question: Question): Promise<string | undefined> {
  const { provider, input, values, instructions, target, payer, onCost } = question
  const isOnline = provider.id === 'ai_research' || provider.id === 'ai_search'
  const pages = isOnline ? await readPages(host, values) : ''
  const names = selectOptions(target).map(({ name }) => name)
  const task = [
    `You fill the column "${target.name}" of a table, for one row.`,
    tasks[provider.id],
    instructions && `The person asks: ${instructions}`,
    names.length > 0 && `Choose among these names: ${names.join('; ')}.`,
    target.type === 'date' && 'Write a date as YYYY-MM-DD.',
    target.type === 'number' && 'Write a plain number, with a point for decimals.',
    'Give the value alone, or null where the input does not tell: never guess a fact.',
  ]
  const { value } = await askModel(host, {
    payer,
    task: task.filter(Boolean).join(' '),
    input: [input, ...(pages ? [pages] : [])],
    answer,
    // Nobody waits for it who could stop it.
    signal: AbortSignal.timeout(60_000),
    onCost,
  })
  return value?.trim() || undefined
}

async function callJson(
  host: FunctionHost,
  address: string,
  headers: Record<string, string>,
  body?: object,
) {
  const response = await outgoingFetch(host, address, {
    headers: { ...headers, 'content-type': 'application/json' },
    ...(body && { method: 'POST', body: JSON.stringify(body) }),
  })
  if (!response.ok) throw new Error(`The service answered ${response.status}.`)
  return readObject(readObject(await response.json()).data)
}

async function findMail(host: FunctionHost, { values, provider }: Question) {
  const headers = { 'x-api-key': host.env(provider.secretName!) ?? '' }
  const base = 'https://api.hunter.io/v2'
  const email = values.map((value) => emailShape.exec(value)?.[0]).find(Boolean)
  if (email) {
    const found = await callJson(
      host,
      `${base}/email-verifier?email=${encodeURIComponent(email)}`,
      headers,
    )
    return readText(found.status, '') || undefined
  }
  const domain = domainIn(values)
  if (!domain) throw new Error('The row names no e-mail address or domain.')
  const found = await callJson(host, `${base}/domain-search?domain=${domain}&limit=1`, headers)
  return readText(readObject(readList(found.emails)[0]).value, '') || undefined
}

/** The text that a provider finds for one row, or nothing. It throws where it can't do its work. */
export async function askProvider(
  host: FunctionHost,
  question: Question,
): Promise<string | undefined> {
  const { provider, values, target } = question
  const [first = ''] = values
  switch (provider.id) {
    case 'email_syntax':
      return verdict(/^[^\s@]+@[^\s@]+\.[^\s@.]{2,}$/.test(first.trim()), target)
    case 'phone_syntax': {
      const digits = first.replace(/\D/g, '').length
      return verdict(/^\+?[\d\s()./-]+$/.test(first.trim()) && digits >= 6 && digits <= 15, target)
    }
    case 'domain_check':
      return verdict(domainIn([first]) !== undefined, target)
    case 'clearbit_logo': {
      const domain = domainIn(values)
      if (!domain) throw new Error('The row names no domain.')
      const address = `https://logo.clearbit.com/${domain}`
      return (await outgoingFetch(host, address)).ok ? address : undefined
    }
    case 'hunter':
      return findMail(host, question)
    case 'firecrawl': {
      const domain = domainIn(values)
      if (!domain) throw new Error('The row names no web address to read.')
      const url = values.find((value) => /^https?:/i.test(value.trim())) ?? `https://${domain}`
      const page = await callJson(
        host,
        'https://api.firecrawl.dev/v1/scrape',
        { authorization: `Bearer ${host.env(provider.secretName!)}` },
        { url, formats: ['markdown'] },
      )
      return readText(page.markdown, '').slice(0, 5000) || undefined
    }
    default:
      return askAi(host, question)
  }
}
