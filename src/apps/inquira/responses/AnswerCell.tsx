/*
 * Shows one answer in the narrow space of a table cell and lets a visitor's file be fetched from
 * it. AnswerCell first deals with empty values, then with the types that need their own treatment,
 * then with lists and objects by their shape, and takes what is left as text. That order matters:
 * a signature is stored as a list of strokes and would otherwise come out as badges.
 */
import { Download } from 'lucide-react'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { resolveStorageSource } from '#core/files/storageObjects.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { toast } from '#core/ui/toast.tsx'
import { filledParts, matrixText } from '#lib/forms/answerText.ts'
import type { FormQuestion } from '#lib/forms/form.ts'
import { isObject } from '#lib/read.ts'

/**
 * The ellipsis comes on top of the limit: 40 characters cut to 36 give 37.
 */
const cut = (text: string, most: number) => (text.length > most ? `${text.slice(0, most)}…` : text)

/**
 * Types whose single answer is shown as a badge; a list becomes badges whatever its type.
 */
const chips = ['multiple_choice', 'dropdown', 'picture_choice', 'checkbox', 'yes_no', 'legal']

/** The name under which a visitor's file was sent. */
export function answerFileName(address: string): string {
  // Drops query and fragment and keeps what follows the last slash: 'a/My%20CV.pdf?v=1' gives 'My
  // CV.pdf', and an address that ends in a slash gives 'file'.
  const last = address.split(/[?#]/)[0]!.split('/').at(-1) ?? ''
  try {
    return decodeURIComponent(last) || 'file'
  } catch {
    // A stray percent sign, as in '50%.pdf', makes decodeURIComponent throw, so the name stays as
    // it was.
    return last
  }
}

/** Fetches a visitor's file, which lies in our own store and nowhere else, and saves it. */
async function download(address: string) {
  const { resolved: file } = resolveStorageSource({ url: address })
  if (!file) return toast.error('This file doesn’t lie in the workspace’s own store.')
  const name = answerFileName(address)
  const store = s3Bucket(file.app, file.workspaceId)
  const { data, error } = await store.createSignedUrl(file.key, 3600, name)
  if (!data?.signedUrl) {
    return toast.error('The file could not be fetched.', { description: error?.message })
  }
  // A failed request and a bad status both end as undefined, and the signed address is then opened
  // in a new tab instead.
  const content = await fetch(data.signedUrl)
    .then((response) => (response.ok ? response.blob() : undefined))
    .catch(() => undefined)
  if (content) saveFile(name, content)
  else window.open(data.signedUrl, '_blank', 'noopener')
}

interface AnswerCellProps {
  value: unknown
  type: string
  /** As whoever answered was given it. */
  question: FormQuestion
}

/** An answer with little room. */
export function AnswerCell({ value, type, question }: AnswerCellProps) {
  // Zero and false are answers, so they pass on to the text below.
  if (value === undefined || value === null || value === '') {
    return <span className="text-muted-foreground">—</span>
  }
  if (type === 'file_upload' && typeof value === 'string') {
    if (!value.startsWith('http')) return <>File unavailable</>
    return (
      <Button
        variant="ghost"
        size="sm"
        onClick={(event) => {
          // Keeps the click from also reaching the elements around the button.
          event.stopPropagation()
          return download(value)
        }}
      >
        <Download aria-hidden /> Download file
      </Button>
    )
  }
  if (type === 'signature') return <>Signed</>
  if (Array.isArray(value)) {
    // Five items give three badges and '+2 more'.
    return (
      <span className="flex gap-1">
        {value.slice(0, 3).map((item) => (
          <Badge key={String(item)}>{cut(String(item), 18)}</Badge>
        ))}
        {value.length > 3 && (
          <span className="text-muted-foreground text-xs">+{value.length - 3} more</span>
        )}
      </span>
    )
  }
  if (isObject(value)) {
    // A matrix answer is an object too, so it has to be picked out before the general case.
    if (type === 'matrix') {
      const text = matrixText(value, question)
      return <span title={text}>{cut(text, 36)}</span>
    }
    // The cell shows the values alone, while the title names each part: 'Rome, Italy' against
    // 'City: Rome, Country: Italy'.
    const parts = filledParts(value, question)
    return (
      <span title={parts.map(([key, text]) => `${key}: ${text}`).join(', ')}>
        {cut(parts.map(([, text]) => text).join(', '), 36)}
      </span>
    )
  }
  const text = String(value)
  if (chips.includes(type)) return <Badge>{cut(text, 28)}</Badge>
  return <span title={text.length > 36 ? text : undefined}>{cut(text, 36)}</span>
}
