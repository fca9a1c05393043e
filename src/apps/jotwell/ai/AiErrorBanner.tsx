import {
  CircleAlert,
  CircleDollarSign,
  CloudOff,
  Hourglass,
  type LucideIcon,
  PowerOff,
  ShieldAlert,
} from 'lucide-react'
import { useNavigate } from 'react-router'
import { Button } from '#core/ui/Button.tsx'
import type { AiErrorInfo } from './aiErrors.ts'

const icons: Partial<Record<AiErrorInfo['kind'], LucideIcon>> = {
  cap_exceeded: CircleDollarSign,
  throttled: Hourglass,
  content_filtered: ShieldAlert,
  unauthorized: ShieldAlert,
  model_unavailable: PowerOff,
  network: CloudOff,
}

interface AiErrorBannerProps {
  error: AiErrorInfo
  onRetry: () => void
}

export function AiErrorBanner({ error, onRetry }: AiErrorBannerProps) {
  const navigate = useNavigate()
  const { kind, title, message, remediation } = error
  const Icon = icons[kind] ?? CircleAlert
  return (
    <div
      role="alert"
      className="flex items-start gap-2 rounded-md bg-destructive-tint px-3 py-2 text-sm"
    >
      <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-destructive" />
      <div className="min-w-0 flex-1">
        <p className="font-medium text-destructive">{title}</p>
        <p className="break-words text-muted-foreground">{message}</p>
        {remediation && (
          <Button
            size="sm"
            variant="outline"
            className="mt-2"
            onClick={() => ('href' in remediation ? navigate(remediation.href) : onRetry())}
          >
            {kind === 'cap_exceeded' && <Icon aria-hidden />}
            {remediation.label}
          </Button>
        )}
      </div>
    </div>
  )
}
