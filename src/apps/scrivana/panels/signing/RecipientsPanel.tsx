import { RecipientList } from './RecipientList.tsx'

export default function RecipientsPanel() {
  return <RecipientList />
}
