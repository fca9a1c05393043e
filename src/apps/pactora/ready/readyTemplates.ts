/*
 * Offers contract templates, gathered from the document templates of another app and from the
 * texts beside this file. Both are put into one map by id, and the table of types then picks,
 * orders and types them. Before they are handed out, their variables are renamed to those a
 * contract fills in.
 */
import {
  type DocumentTemplate,
  loadDocumentTemplates,
  readDocumentTemplate,
} from '#apps/scrivana/public.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { contractTypes } from '#lib/contracts/contracts.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'

type ContractType = keyof typeof contractTypes

/** A contract that the app brings along. Its signers are called "us" and "client" until there are parties. */
export interface ReadyTemplate extends DocumentTemplate {
  type: ContractType
}

/** By the names of the documents, in the order in which they are offered. */
const types: Record<string, ContractType> = {
  'mutual-nda': 'nda',
  'services-agreement': 'msa',
  'statement-of-work': 'sow',
  'service-levels': 'sla',
  supply: 'vendor',
  'software-licence': 'licensing',
  'contractor-agreement': 'consulting',
  employment: 'employment',
  'office-lease': 'lease',
  'letter-of-intent': 'loi',
  'data-processing': 'custom',
}

/** What the documents call by other names than the contract that fills it in. */
const renamed: Record<string, string> = {
  client_company: 'counterparty',
  other_company: 'counterparty',
  contractor_name: 'counterparty',
  agreement_date: 'effective_date',
  start_date: 'effective_date',
  date: 'effective_date',
}

/**
 * Walks the whole tree and builds new nodes, leaving the loaded template untouched. A name missing
 * from the table stays: "start_date" becomes "effective_date", but "fee" remains "fee".
 */
function rename(node: RichNode): RichNode {
  const { variableName, variable } = node.attrs ?? {}
  return {
    ...node,
    ...(node.attrs && {
      attrs: {
        ...node.attrs,
        ...(typeof variableName === 'string' && {
          variableName: renamed[variableName] ?? variableName,
        }),
        ...(typeof variable === 'string' && { variable: renamed[variable] ?? variable }),
      },
    }),
    ...(node.content && { content: node.content.map(rename) }),
  }
}

/**
 * Without the eager option the glob gives a loader for each path, so no text is fetched until read
 * runs.
 */
const texts = import.meta.glob<string>('./texts/*.md', { query: '?raw', import: 'default' })

/**
 * The texts ship with the app and depend on no table, so they don't go stale.
 */
export const readyTemplates = tableQuery<ReadyTemplate[]>({
  key: ['pactora-ready-templates'],
  tables: [],
  staleTime: Number.POSITIVE_INFINITY,
  read: async () => {
    // The id is the bare file name: "./texts/supply.md" gives "supply".
    const own = await Promise.all(
      Object.entries(texts).map(async ([path, load]) =>
        readDocumentTemplate(path.slice('./texts/'.length, -'.md'.length), await load()),
      ),
    )
    // Later entries win in a Map, so a text of this app replaces a document with the same id.
    const all = new Map([...(await loadDocumentTemplates()), ...own].map((one) => [one.id, one]))
    return Object.entries(types).flatMap(([id, type]) => {
      const template = all.get(id)
      // An id without a document is skipped, and the rest are still offered.
      if (!template) return []
      return [{ ...template, type, content: rename(template.content) as RichDocument }]
    })
  },
})
