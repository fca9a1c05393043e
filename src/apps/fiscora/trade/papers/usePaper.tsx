import { Eye } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import type { TradePaperKind } from '#lib/trade/papers/buildTradePaper.ts'
import { PaperDialog } from './PaperDialog.tsx'
import { tradePaperOf } from './tradePapers.ts'

/**
 * The command that shows a document as paper, and the dialog it opens:
 * `const { paperCommand, paperDialog } = usePaper('estimate')`, then `paperCommand(id, number)`.
 */
export function usePaper(kind: TradePaperKind, aside?: (id: string) => ReactNode) {
  const [shown, setShown] = useState<{ id: string; number: string }>()
  return {
    paperCommand: (id: string, number: string): Command => ({
      id: `${kind}.paper.${id}`,
      label: 'Print / PDF',
      icon: Eye,
      run: () => setShown({ id, number }),
    }),
    paperDialog: shown && (
      <PaperDialog
        title={shown.number}
        query={tradePaperOf(kind, shown.id)}
        aside={aside?.(shown.id)}
        onClose={() => setShown(undefined)}
      />
    ),
  }
}
