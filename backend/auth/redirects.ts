import { isOwnPage } from '#lib/ownPages.ts'
import type { BackendContext } from '../context.ts'

/** Where people find the page: for links in mail that say nothing else. */
export const pageUrl = ({ env, url }: Pick<BackendContext, 'env' | 'url'>): string =>
  (env('PAGE_URL') || url).replace(/\/$/, '')

/** A session is only ever handed to our own pages; any other address gets the page's front door. */
export function redirectAddress(
  asked: string | undefined,
  context: Pick<BackendContext, 'env' | 'url'>,
): URL {
  const isKnown = asked && isOwnPage(asked, [pageUrl(context), context.url])
  return new URL(isKnown ? asked : pageUrl(context))
}
