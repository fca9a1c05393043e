import { useQuery } from '@tanstack/react-query'
import { Download, Eraser, Link2, Table2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { SubTabBar } from '#core/frame/SubTabBar.tsx'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { warnOfUnwritten } from '#core/papers/savePaper.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { ownKey } from '#core/session/userOnDevice.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { currencySymbolFor } from '#lib/currency.ts'
import { localToday } from '#lib/day.ts'
import { recordsOn } from '#lib/equity/capTableOn.ts'
import {
  buildInvestorUpdateModel,
  closedRounds,
  type PublishedUpdate,
} from '#lib/equity/investorUpdate.ts'
import { isConvertibleRound } from '#lib/notes/tagLines.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { type Capital, useCapTable } from '../../parts/useCapTable.ts'
import { totalsByCurrency } from '../../parts/writeTotals.ts'
import { useInvestorPortalSettings } from '../../records/investorPortal.ts'
import { createInvestorUpdateShare, useInvestorUpdates } from '../../records/investorUpdates.ts'
import { type FundingRound, useRounds } from '../../records/rounds.ts'
import { ledgerSince } from '../../records/transactions.ts'
import { ownershipCsv, ownershipCsvName } from './ownershipCsv.ts'
import { SharedUpdates } from './SharedUpdates.tsx'
import { UpdateForm } from './UpdateForm.tsx'
import { UpdateLinkDialog } from './UpdateLinkDialog.tsx'
import { UpdateSheet } from './UpdateSheet.tsx'
import { lastQuarter, readDraft } from './updateDraft.ts'

/** Where a founder writes to the investors, beside the page that these will read. */
export default function InvestorUpdateOnePager() {
  const { companyId, canEdit } = useEquity()
  const [part, setPart] = useState('write')
  const capital = useCapTable()
  const { query } = useRounds(companyId)
  const rounds = query.data?.filter(({ archived_at }) => !archived_at)
  const data = capital.data && rounds && { capital: capital.data, rounds }
  const parts = [
    { slug: 'write', label: 'Write' },
    { slug: 'shared', label: 'Shared' },
  ]
  return (
    <>
      {canEdit && <SubTabBar subTabs={parts} activeSlug={part} onSelect={setPart} />}
      {part === 'shared' ? (
        <SharedUpdates onWrite={() => setPart('write')} />
      ) : (
        <QueryView
          query={{
            data,
            error: capital.error ?? query.error,
            refetch: () => Promise.all([capital.refetch(), query.refetch()]),
          }}
          failure="The figures for the update could not be loaded."
        >
          {(loaded) => <Editor key={companyId} {...loaded} />}
        </QueryView>
      )}
    </>
  )
}

/** A sign that is made of letters keeps its distance from the amount. */
function symbolOf(currency: string): string {
  const symbol = currencySymbolFor(currency)
  return /\p{L}$/u.test(symbol) ? `${symbol}\u00a0` : symbol
}

function Editor({ capital, rounds: allRounds }: { capital: Capital; rounds: FundingRound[] }) {
  const { company, companyId, settings, format, canEdit } = useEquity()
  const { profile } = useAuth()
  const { portal } = useInvestorPortalSettings(companyId)
  const { links } = useInvestorUpdates(companyId)
  const today = localToday()
  const [typed, setTyped] = useStoredValue(
    ownKey(`sharewick-investor-update-${companyId}`),
    readDraft,
  )
  const [asOfDate, setAsOfDate] = useState(today)
  const [pinnedRoundId, setPinnedRoundId] = useState('latest')
  const [sharedId, setSharedId] = useState<string>()
  const shared = links.find(({ id }) => id === sharedId)

  const draft = {
    periodLabel: lastQuarter(today),
    preparedBy: profile?.display_name ?? '',
    highlights: '',
    lowlights: '',
    asks: '',
    footerContact: profile?.email ?? '',
    logo: portal?.logo_url?.startsWith('data:image/') ? portal.logo_url : '',
    ...typed,
  }

  // The ledger tells how things stood on an earlier day.
  const since = useQuery(ledgerSince(companyId, asOfDate))
  const isPast = asOfDate < today
  const isReady = !isPast || since.data !== undefined
  const records = useMemo(
    () => recordsOn(asOfDate, { ...capital, rounds: allRounds }, (isPast && since.data) || []),
    [asOfDate, capital, allRounds, isPast, since.data],
  )
  const { shareholders, grants, safes, rounds } = records
  const closed = useMemo(() => closedRounds(rounds), [rounds])
  const model = useMemo(
    () =>
      buildInvestorUpdateModel({
        ...records,
        optionPoolAuthorized: company.option_pool_authorized,
        totalRaisedPriced: sum(
          closed
            .filter(({ notes }) => !isConvertibleRound(notes))
            .map((round) => round.raised_amount),
        ),
        pinnedRoundId,
        today: asOfDate,
      }),
    [records, closed, company, pinnedRoundId, asOfDate],
  )
  const update: PublishedUpdate = {
    companyName: company.name,
    periodLabel: draft.periodLabel.trim() || 'Investor Update',
    asOfDate,
    preparedBy: draft.preparedBy.trim() || undefined,
    highlights: draft.highlights.trim() || undefined,
    lowlights: draft.lowlights.trim() || undefined,
    asks: draft.asks.trim() || undefined,
    logoDataUrl: draft.logo || undefined,
    footerContact: draft.footerContact.trim() || undefined,
    currencySymbol: symbolOf(settings.currency),
    locale: settings.locale,
    dateFormat: settings.dateFormat,
    model,
  }

  const share = async () => {
    const pinned = closed.findIndex(({ id }) => id === pinnedRoundId)
    const { id, url } = await createInvestorUpdateShare({
      ...update,
      companyId,
      shareholders,
      grants,
      safes,
      model,
      rounds:
        pinned < 0
          ? rounds
          : [...rounds.filter(({ status }) => status !== 'closed'), ...closed.slice(0, pinned + 1)],
    })
    setSharedId(id)
    const isCopied = await navigator.clipboard.writeText(url).then(
      () => true,
      () => false,
    )
    toast.success(isCopied ? 'Share link created and copied to clipboard' : 'Share link created')
  }
  const downloadPdf = async () => {
    try {
      const { generateInvestorUpdatePdf } = await import('./investorUpdatePdf.ts')
      const { blob, filename, unwritten } = await generateInvestorUpdatePdf(update)
      saveFile(filename, blob)
      toast.success('Investor update downloaded')
      warnOfUnwritten({ unwritten })
    } catch (error) {
      console.error(error)
      toast.error((error instanceof Error && error.message) || 'Failed to generate PDF')
    }
  }
  const downloadCsv = () => {
    if (model.fullyDilutedShares === 0) return toast.error('No shareholders to export yet')
    saveTextFile(ownershipCsvName(company.name, asOfDate), ownershipCsv(model))
    return toast.success('Ownership data downloaded')
  }
  const clear = async () => {
    const agreed = await confirm({
      title: 'Clear what you have written?',
      description: 'Updates that you have shared stay as they are.',
      confirmLabel: 'Clear',
      destructive: true,
    })
    const { preparedBy, footerContact, logo } = typed
    if (agreed) setTyped(readDraft({ preparedBy, footerContact, logo }))
  }

  const group = 'Investor update'
  const commands: Record<'share' | 'pdf' | 'csv' | 'clear', Command> = {
    share: {
      id: 'investorUpdate.share',
      label: 'Create share link',
      icon: Link2,
      group,
      available: canEdit && isReady,
      run: share,
    },
    pdf: {
      id: 'investorUpdate.pdf',
      label: 'Download PDF',
      icon: Download,
      group,
      available: isReady,
      run: downloadPdf,
    },
    csv: {
      id: 'investorUpdate.csv',
      label: 'Ownership as CSV',
      icon: Table2,
      group,
      run: downloadCsv,
    },
    clear: { id: 'investorUpdate.clear', label: 'Clear the text', icon: Eraser, group, run: clear },
  }
  useCommands(Object.values(commands))

  const elsewhere = safes.filter(
    ({ currency, status }) => currency && (status === 'outstanding' || status === 'converted'),
  )
  return (
    <div className="@container">
      <div className="grid @2xl:grid-cols-[minmax(18rem,22rem)_minmax(0,42rem)] items-start gap-6">
        <div className="flex flex-col gap-4">
          <UpdateForm
            draft={draft}
            onChange={(values) => setTyped({ ...typed, ...values })}
            asOfDate={asOfDate}
            onAsOfDate={setAsOfDate}
            rounds={closed}
            pinnedRoundId={pinnedRoundId}
            onPin={setPinnedRoundId}
          />
          <CommandButton command={commands.clear} variant="ghost" className="w-fit" />
        </div>
        <div className="flex min-w-0 flex-col gap-3">
          <Toolbar className="sticky top-0 z-10 -my-2 justify-end bg-background py-2">
            <CommandButton command={commands.csv} size="icon" />
            <CommandButton command={commands.pdf} />
            {canEdit && <CommandButton command={commands.share} variant="default" />}
          </Toolbar>
          {elsewhere.length > 0 && (
            <Notice>
              Not counted, since it is in another currency:{' '}
              {totalsByCurrency(
                elsewhere.map(({ investment_amount: amount, currency }) => ({ amount, currency })),
                format.formatCurrency,
              ).join(' and ')}{' '}
              in convertibles.
            </Notice>
          )}
          <QueryView query={isPast ? since : { ...since, data: [] }}>
            {() => <UpdateSheet update={update} />}
          </QueryView>
        </div>
        {shared && <UpdateLinkDialog link={shared} onClose={() => setSharedId(undefined)} />}
      </div>
    </div>
  )
}
