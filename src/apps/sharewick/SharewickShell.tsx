export default function SharewickShell() {
  return <p>Shell</p>
}
