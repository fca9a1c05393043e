export default function DefaultsPanel() {
  return null
}
