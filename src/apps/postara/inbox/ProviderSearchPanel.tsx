/*
 * Says that nothing here matches the query and offers to ask the account's mail provider instead.
 * The request runs on a click, and its hits are kept together with the query they answer, so a
 * changed query hides them and brings the button back. A failure shows as an alert, and choosing a
 * hit hands its provider thread id to the caller.
 */
import { useState } from 'react'
import { type AnswerOf, callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'

interface ProviderSearchPanelProps {
  query: string
  onOpen: (threadId: string) => void
}

const names = { google: 'providerGmail', microsoft: 'providerOutlook' } as const

/** Where nothing here has the words, the provider looks through the texts of older mails, too. */
export function ProviderSearchPanel({ query, onOpen }: ProviderSearchPanelProps) {
  const { t } = useMailLocale()
  const { accountId, account } = useMailAccounts()
  const [found, setFound] = useState<{
    query: string
    hits: AnswerOf<'postara-search-passthrough'>['hits']
  }>()
  const [error, setError] = useState('')
  // The cast only satisfies the index type: without an account, or with a provider not in `names`,
  // the lookup gives undefined and the generic name is used.
  const provider = t(
    `searchPassthrough.${names[account?.provider as 'google'] ?? 'providerGeneric'}`,
  )
  const search = async () => {
    if (!accountId) return
    setError('')
    try {
      const { hits } = await callFunction('postara-search-passthrough', {
        account_id: accountId,
        query,
        limit: 25,
      })
      // `query` is the one this call was made with, even if the prop has changed meanwhile, so a
      // late answer isn't taken for an answer to the newer words.
      setFound({ query, hits })
    } catch (failure) {
      setError(t('searchPassthrough.searchFailed', { error: (failure as Error).message }))
    }
  }
  // Undefined means not yet asked for this query, an empty array means asked and nothing found:
  // the first shows the button, the second the notice.
  const hits = found?.query === query ? found.hits : undefined
  return (
    <div className="grid justify-items-center gap-3 p-4 text-center">
      <p>
        {t('searchPassthrough.noLocalMatches')} “{query}”.
      </p>
      {!hits && (
        <Button variant="outline" onClick={search}>
          {t('searchPassthrough.searchProvider', { provider })}
        </Button>
      )}
      {error && (
        <p role="alert" className="text-destructive">
          {error}
        </p>
      )}
      {hits?.length === 0 && (
        <p className="text-muted-foreground">{t('searchPassthrough.noProviderMatches')}</p>
      )}
      {hits?.map((hit) => (
        <Button
          key={hit.provider_message_id}
          variant="ghost"
          className="h-auto w-full justify-start py-2 text-start"
          onClick={() => onOpen(hit.provider_thread_id)}
        >
          <span className="grid min-w-0">
            <span className="truncate font-medium">{hit.subject || t('list.noSubject')}</span>
            <span className="truncate text-muted-foreground text-xs">{hit.from}</span>
            {hit.snippet && (
              <span className="line-clamp-2 text-muted-foreground text-xs">{hit.snippet}</span>
            )}
          </span>
        </Button>
      ))}
    </div>
  )
}
