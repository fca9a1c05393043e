import { useSignedStorageUrl } from '#core/files/useSignedStorageUrl.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { cn } from '#core/ui/cn.ts'

interface CompanyAvatarProps {
  company: { name: string; logo_url: string | null }
  className?: string
}

/** A company's logo, which is stored for its people alone, or its initials. */
export function CompanyAvatar({ company: { name, logo_url }, className }: CompanyAvatarProps) {
  const { url } = useSignedStorageUrl(logo_url ? { url: logo_url } : null)
  return <Avatar name={name} src={url} className={cn('rounded-md', className)} />
}
