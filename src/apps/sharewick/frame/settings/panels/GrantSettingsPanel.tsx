export default function GrantSettingsPanel() {
  return null
}
