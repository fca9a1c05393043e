import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import type { EdgeFunctions } from '#lib/functions.generated.ts'
import { callOutside, PortalHttpError } from './callOutside.ts'
import { OutsideMessage } from './OutsideMessage.tsx'

interface SharedViewProps<T> {
  /** The function that gives what a link shows. */
  from: keyof EdgeFunctions
  /** The link's own part of the address, under the name by which the function takes it. */
  link: Record<string, string | undefined>
  /** Says who reads it, where that makes a difference. */
  session?: () => Promise<string | undefined>
  /** "document", as in "This document can’t be shown". */
  noun: string
  /** For the browser's tab; before anything was read, too. */
  titleOf: (shown: T | undefined) => string
  loading?: ReactNode
  children: (shown: T) => ReactNode
}

const usualLoading = (
  <div role="status" aria-label="Loading" className="mx-auto max-w-2xl space-y-4 px-5 py-16">
    <Skeleton className="h-10 w-2/3" />
    <Skeleton className="h-64 w-full" />
  </div>
)

/** Something of an app for whoever has its link. */
export function SharedView<T>(props: SharedViewProps<T>) {
  const { from, link, session, noun, titleOf, loading = usualLoading, children } = props
  const [shown, setShown] = useState<T>()
  const [failure, setFailure] = useState<{ text: string; isFinal: boolean }>()
  const asked = JSON.stringify(link)
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      setShown(await callOutside<T>(from, { body: JSON.parse(asked), session: await session?.() }))
    } catch (error) {
      const isAnswer = error instanceof PortalHttpError
      setFailure({
        text: isAnswer ? error.message : 'Check your connection and try again.',
        isFinal: isAnswer && error.status < 500,
      })
    }
  }, [from, asked, session])
  useEffect(() => void load(), [load])
  const title = titleOf(shown)
  useEffect(() => {
    document.title = title
  }, [title])

  if (failure) {
    return (
      <OutsideMessage
        title={`This ${noun} can’t be shown`}
        onRetry={failure.isFinal ? undefined : load}
      >
        {failure.text}
      </OutsideMessage>
    )
  }
  return shown ? children(shown) : loading
}
