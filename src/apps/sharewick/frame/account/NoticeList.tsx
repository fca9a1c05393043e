import type { EquityNotification } from '../../records/notifications.ts'
import { companyNameIn, type NamedCompany } from './companyNames.ts'
import { NoticeRow } from './NoticeRow.tsx'

/** Opens a view of a company, by a path such as "grants/exercises". */
export type OpenInCompany = (path: string, companyId: string) => void

interface NoticeListProps {
  notices: EquityNotification[]
  companies: readonly NamedCompany[]
  markRead: (id: string) => void
  onNavigate: OpenInCompany
}

export function NoticeList({ notices, companies, markRead, onNavigate }: NoticeListProps) {
  const follow = ({ id, is_read, action_url, company_id }: EquityNotification) => {
    if (!is_read) markRead(id)
    const place = /#view=([a-z_/-]+)/.exec(action_url ?? '')?.[1]
    if (place) onNavigate(place, company_id)
  }
  return (
    <ul className="divide-y">
      {notices.map((notice) => (
        <li key={notice.id}>
          <NoticeRow
            notice={notice}
            companyName={companyNameIn(companies, notice.company_id)}
            onPress={() => follow(notice)}
          />
        </li>
      ))}
    </ul>
  )
}
