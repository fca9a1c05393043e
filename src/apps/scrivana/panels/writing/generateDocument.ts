import { supabase } from '#core/data/client.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { isObject, readFilled } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'

interface GeneratedDocument {
  title: string
  content: RichDocument
}

/** Has a document drafted from a description. Nothing when nobody is signed in. */
export async function generateDocument(
  workspaceId: string,
  prompt: string,
  type: string,
  signal: AbortSignal,
): Promise<GeneratedDocument | undefined> {
  const { data } = await supabase.auth.getSession()
  if (!data.session) return undefined
  const response = await fetch(`${pageSettings().url}/functions/v1/scrivana-generate`, {
    method: 'POST',
    signal,
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${data.session.access_token}`,
    },
    body: JSON.stringify({
      workspaceId,
      prompt: prompt.trim(),
      documentType: type === 'auto' ? null : type,
    }),
  })
  const parsed: unknown = await response.json().catch(() => ({}))
  const answer = isObject(parsed) ? parsed : {}
  if (!response.ok) throw new Error(readFilled(answer.error) ?? 'Generation failed')
  if (!isObject(answer.content)) throw new Error('No content was generated')
  return {
    title: readFilled(answer.title) ?? 'AI Generated Document',
    content: answer.content as unknown as RichDocument,
  }
}
