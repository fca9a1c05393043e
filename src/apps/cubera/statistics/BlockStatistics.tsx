import type { BlockConfig } from '#core/blockLibrary/blockConfig.ts'

export function BlockStatistics({ config }: { config: BlockConfig }) {
  const blocks = Object.values(config.blocks)
  const enabled = blocks.filter((block) => block.enabled).length
  const figures = {
    'Total Blocks': blocks.length,
    Enabled: enabled,
    Disabled: blocks.length - enabled,
    'Custom Sections': config.sections.filter(({ isCustom }) => isCustom).length,
    Customized: blocks.filter(({ options }) => Object.keys(options ?? {}).length > 0).length,
  }
  return (
    <dl className="grid grid-cols-5 gap-3 max-lg:grid-cols-3">
      {Object.entries(figures).map(([label, figure]) => (
        <div key={label} className="rounded-lg border bg-card px-4 py-3">
          <dt className="text-muted-foreground text-xs">{label}</dt>
          <dd className="font-semibold text-xl tabular-nums">{figure}</dd>
        </div>
      ))}
    </dl>
  )
}
