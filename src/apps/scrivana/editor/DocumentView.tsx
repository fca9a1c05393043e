import { FileQuestionMark } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadedDocument } from './LoadedDocument.tsx'

/** The document that the address names. */
export default function DocumentView() {
  const { detail: id, open } = useFrame()
  const missing = (
    <EmptyState
      icon={FileQuestionMark}
      title="This document isn’t here"
      description="It may have been deleted, or it belongs to another workspace."
      actionLabel="Go to Documents"
      onAction={() => open('documents')}
      className="m-auto"
    />
  )
  return /^[\da-f-]{36}$/i.test(id) ? (
    <LoadedDocument key={id} id={id} missing={missing} />
  ) : (
    missing
  )
}
