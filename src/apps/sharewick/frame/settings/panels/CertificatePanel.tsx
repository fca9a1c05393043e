export default function CertificatePanel() {
  return null
}
