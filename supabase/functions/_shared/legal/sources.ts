import { askedWords } from '#lib/legal/passages.ts'
import { readObject, readText } from '#lib/read.ts'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { fillIn, type Variables } from '#lib/richText/fillIn.ts'
import { dataOf } from '../dataOf.ts'
import { Refusal } from '../reply.ts'
import type { Caller } from '../rights/caller.ts'

export interface Source {
  /** As a model names it: "S3". */
  id: string
  kind: 'precedent' | 'citation' | 'document'
  title: string
  text: string
  /** The record that a press opens. */
  record: string
}

const longestPaper = 200_000
const longestOfMany = 20_000

/** The words of a practice's document, as its caller may read it. */
export async function readPaper({ db }: Caller, documentId: string) {
  const paper = dataOf(
    await db.from('juriva_documents').select('title').eq('id', documentId).maybeSingle(),
  )
  if (!paper) throw new Refusal(404, 'not_found', 'This document is not open to you.')
  const [text = ''] = (await textsOf(db, [documentId])).values()
  return { title: paper.title, text: text.slice(0, longestPaper) }
}

async function textsOf(db: Caller['db'], ids: string[]): Promise<Map<string, string>> {
  const found = dataOf(
    await db
      .from('scrivana_documents')
      .select('record_id, content, variables')
      .eq('record_table', 'juriva_documents')
      .in('record_id', ids),
  )
  return new Map(
    found.flatMap(({ record_id, content, variables }) => {
      if (!record_id || !content) return []
      const filled = fillIn(content as unknown as RichDocument, variables as Variables)
      return [[record_id, docText(filled).text]]
    }),
  )
}

/** The firm's precedents and citations, and the papers of one matter: no answer may tell of another client. */
export async function readSources(
  { db }: Caller,
  { workspaceId, matterId, question }: { workspaceId: string; matterId?: string; question: string },
): Promise<Source[]> {
  const entries = dataOf(
    await db
      .from('juriva_entries')
      .select('id, kind, data')
      .eq('workspace_id', workspaceId)
      .in('kind', ['precedent', 'citation'])
      .order('updated_at', { ascending: false })
      .limit(1000),
  )
  const asked = askedWords(question)
  const known = entries
    .map(({ id, kind, data }) => {
      const { case_name, title, citation, citation_text, bluebook, court, year, ...rest } =
        readObject(data)
      const principles = Array.isArray(rest.key_principles) ? rest.key_principles : []
      const text = [rest.summary, rest.key_holding, ...principles].filter(Boolean).join('\n')
      const name = [case_name ?? title, citation ?? citation_text, bluebook, court, year]
      return {
        kind: kind as Source['kind'],
        title: name.filter(Boolean).join(', '),
        text: readText(text, ''),
        record: id,
      }
    })
    .map((source) => {
      const words = `${source.title} ${source.text}`.toLowerCase()
      return { source, fit: asked.filter((word) => words.includes(word)).length }
    })
    .sort((a, b) => b.fit - a.fit)
    .slice(0, 60)
    .map(({ source }) => source)

  const papers = matterId
    ? dataOf(
        await db
          .from('juriva_documents')
          .select('id, title')
          .match({ workspace_id: workspaceId, matter_id: matterId })
          .order('updated_at', { ascending: false })
          .limit(20),
      )
    : []
  const texts = await textsOf(
    db,
    papers.map(({ id }) => id),
  )
  const documents = papers.map(({ id, title }) => ({
    kind: 'document' as const,
    title,
    text: (texts.get(id) ?? '').slice(0, longestOfMany),
    record: id,
  }))
  return [...documents, ...known]
    .filter(({ text }) => text.trim())
    .map((source, n) => ({ id: `S${n + 1}`, ...source }))
}
