import { useCallback, useEffect, useMemo, useState } from 'react'
import { useParams } from 'react-router'
import { SignIconContext, type StoredIconRef } from '#core/icons/storedIcons.ts'
import { callOutside, PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { readerViews } from '#core/richText/blocks/readerViews.tsx'
import { type NodeViews, RichText } from '#core/richText/RichText.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { readText } from '#lib/read.ts'
import type { SharedPage } from '#lib/richText/sharedPage.ts'
import { normalizeToggles } from '#lib/richText/storedDocument.ts'
import { coverBackground } from '../pages/covers/gradientCover.ts'
import { PageIcon } from '../pages/PageIcon.tsx'
import { publicAssetBatcher } from './publicAssetBatcher.ts'
import { SharedTableView } from './SharedTableView.tsx'
import { usePublicFile } from './usePublicFile.ts'

const usualViews = readerViews(usePublicFile)

const viewsOf = ({ tables }: SharedPage): NodeViews => ({
  ...usualViews,
  inlineDatabase: ({ attrs }) => {
    const table = tables[readText(attrs?.databaseId, '')]
    return table && <SharedTableView table={table} />
  },
  // What another page is called belongs to that page.
  pageLink: () => null,
  pageMention: () => <span className="text-muted-foreground">another page</span>,
})

/** A shared page, for whoever has its link: read like an article, on any device. */
export default function SharedPageView() {
  const { token } = useParams()
  const [loaded, setLoaded] = useState<{ page: SharedPage; views: NodeViews }>()
  const signIcon = useMemo(
    () =>
      ({ workspaceId, app, shortKey }: StoredIconRef) =>
        publicAssetBatcher.get(token ?? '', `${workspaceId}/${app}/${shortKey}`),
    [token],
  )
  const [failure, setFailure] = useState<{ text: string; isFinal: boolean }>()

  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      const page = await callOutside<SharedPage>('jotwell-shared-page', { body: { token } })
      const document = normalizeToggles(page.document)
      setLoaded({ page: { ...page, document }, views: viewsOf(page) })
    } catch (error) {
      const isAnswer = error instanceof PortalHttpError
      setFailure({
        text: isAnswer ? error.message : 'Check your connection and try again.',
        isFinal: isAnswer && error.status < 500,
      })
    }
  }, [token])
  useEffect(() => void load(), [load])
  useEffect(() => {
    document.title = loaded?.page.title ?? 'Shared page'
  }, [loaded])

  if (failure) {
    return (
      <OutsideMessage title="This page can’t be shown" onRetry={failure.isFinal ? undefined : load}>
        {failure.text}
      </OutsideMessage>
    )
  }
  if (!loaded) {
    return (
      <div role="status" aria-label="Loading" className="mx-auto max-w-2xl space-y-4 px-5 py-16">
        <Skeleton className="h-10 w-2/3" />
        <Skeleton className="h-64 w-full" />
      </div>
    )
  }
  const { page, views } = loaded
  const cover = page.coverUrl && coverBackground(page.coverUrl)
  return (
    <SignIconContext value={signIcon}>
      <main className="pb-24">
        {cover && <div style={{ background: cover }} className="h-36 sm:h-60" />}
        <article className="mx-auto max-w-2xl px-5">
          <header className="mb-8">
            {page.icon && (
              <PageIcon
                icon={page.icon}
                className={`relative size-16 ${cover ? '-mt-8' : 'mt-12 sm:mt-16'}`}
              />
            )}
            <h1
              dir="auto"
              className={`wrap-anywhere text-balance font-semibold text-3xl leading-tight tracking-tight sm:text-4xl ${page.icon || cover ? 'mt-5' : 'mt-12 sm:mt-16'}`}
            >
              {page.title}
            </h1>
            {page.description && (
              <p dir="auto" className="mt-3 text-pretty text-lg text-muted-foreground">
                {page.description}
              </p>
            )}
            <p className="mt-4 text-muted-foreground text-sm">
              Updated {writeDate(page.updatedAt)}
            </p>
          </header>
          <RichText content={page.document} views={views} className="article" />
        </article>
      </main>
    </SignIconContext>
  )
}
