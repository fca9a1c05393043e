import { Blocks, ChartNoAxesColumn, LibraryBig } from 'lucide-react'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { lazyView } from '#core/ui/lazyView.ts'

const groups = [
  {
    views: [
      {
        key: 'blocks',
        label: 'Blocks',
        icon: Blocks,
        isFull: true,
        screen: lazyView(() => import('./blocks/CuberaContent.tsx')),
      },
      {
        key: 'presets',
        label: 'Presets',
        icon: LibraryBig,
        screen: lazyView(() => import('./presets/PresetsView.tsx')),
      },
      {
        key: 'statistics',
        label: 'Statistics',
        icon: ChartNoAxesColumn,
        screen: lazyView(() => import('./statistics/StatisticsView.tsx')),
      },
    ],
  },
]

/** The library of blocks from which the editors of pages and documents offer. */
export default function CuberaApp() {
  return <AppFrame app="cubera" groups={groups} />
}
