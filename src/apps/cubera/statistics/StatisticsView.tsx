import { groupBlockItems } from '#core/blockLibrary/blockConfig.ts'
import { formatBlockShortcut } from '#core/blockLibrary/blockShortcuts.ts'
import { useBlockConfig } from '#core/blockLibrary/useBlockConfig.ts'
import { iconOf } from '../icons.ts'
import { BlockStatistics } from './BlockStatistics.tsx'

/** The library in figures, and the menu that follows from it. */
export default function StatisticsView() {
  const { config } = useBlockConfig()
  const { blockUsage } = config.analytics
  return (
    <div className="flex flex-col gap-6">
      <BlockStatistics config={config} />
      <section>
        <h2 className="mb-2 font-medium">What your editors offer after /</h2>
        <div className="columns-3 gap-3 max-lg:columns-2">
          {Object.entries(groupBlockItems(config)).map(([group, items]) => (
            <div key={group} className="mb-3 break-inside-avoid rounded-lg border bg-card p-3">
              <h3 className="mb-1 text-muted-foreground text-xs">{group}</h3>
              <ul>
                {items.map(({ id, label, icon, shortcut }) => {
                  const Icon = iconOf(icon, 'block')
                  const count = blockUsage[id]
                  return (
                    <li key={id} className="flex h-7 items-center gap-2">
                      <Icon aria-hidden className="size-4 text-muted-foreground" />
                      <span className="min-w-0 flex-1 truncate">{label}</span>
                      <span className="text-muted-foreground text-xs">
                        {count ? `used ${count}×` : shortcut && formatBlockShortcut(shortcut)}
                      </span>
                    </li>
                  )
                })}
              </ul>
            </div>
          ))}
        </div>
      </section>
    </div>
  )
}
