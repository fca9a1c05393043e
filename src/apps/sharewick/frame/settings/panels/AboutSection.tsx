import { Keyboard } from 'lucide-react'
import { BUILD_VERSION } from '#core/start/resetCachesOnNewVersion.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ProductMark } from '#core/ui/ProductMark.tsx'
import { useSettingsHost } from '../page/SettingsHost.ts'

export default function AboutSection() {
  const { onOpenShortcuts } = useSettingsHost()
  return (
    <div className="flex flex-col gap-4">
      <Card className="flex gap-4">
        <ProductMark className="size-10" />
        <div>
          <p className="flex items-center gap-2 font-semibold text-base">
            Sharewick <Badge>v{BUILD_VERSION}</Badge>
          </p>
          <p className="text-muted-foreground">
            Equity, cap tables, rounds, options, waterfall, and stakeholder portals.
          </p>
          <p className="mt-3 text-muted-foreground">
            Automatic updates are available in the Sharewick desktop app.
          </p>
        </div>
      </Card>
      <Card>
        <h3 className="mb-3 font-medium">References</h3>
        <Button variant="outline" onClick={onOpenShortcuts}>
          <Keyboard aria-hidden /> Keyboard shortcuts
        </Button>
      </Card>
    </div>
  )
}
