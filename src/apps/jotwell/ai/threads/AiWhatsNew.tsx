import { Gift } from 'lucide-react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { readText } from '#lib/read.ts'

/** The newest first. */
const releases = [
  {
    version: '1.0',
    title: 'The assistant has arrived',
    points: [
      'Chats that know the open page, and are kept for you',
      'Answers that become pages once you agree',
      'Personas, saved prompts, pictures and PDF files',
      'A monthly budget that your admins set',
    ],
  },
]
const current = releases[0]!.version
const title = "What's new in Jotwell AI"

export function AiWhatsNew() {
  const [seen, setSeen] = useStoredValue('jotwell.ai.releases', (value) => readText(value, ''))
  const isNew = seen !== current
  return (
    <Popover
      align="end"
      side="bottom"
      className="w-80"
      onOpenChange={(open) => open && isNew && setSeen(current)}
      trigger={
        <Button variant="ghost" size="icon-sm" title={title} aria-label={title}>
          <Gift aria-hidden />
          {isNew && (
            <span className="absolute top-1 right-1 size-1.5 rounded-full bg-primary" aria-hidden />
          )}
        </Button>
      }
    >
      <p className="font-medium">{title}</p>
      <p className="text-muted-foreground text-xs">Latest updates to the assistant</p>
      <ul className="mt-3 flex max-h-[60vh] flex-col gap-3 overflow-y-auto">
        {releases.map((release) => (
          <li key={release.version}>
            <p className="flex items-baseline gap-2 font-medium">
              {release.title}
              <span className="font-normal text-muted-foreground text-xs">v{release.version}</span>
            </p>
            <ul className="mt-1 list-disc pl-4 text-muted-foreground">
              {release.points.map((point) => (
                <li key={point}>{point}</li>
              ))}
            </ul>
          </li>
        ))}
      </ul>
    </Popover>
  )
}
