/** Stands in for the page while the backend prepares itself, which takes a while on a first start. */
export const waitingPage = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Starting</title>
<style>
  :root { color-scheme: light dark }
  body { margin: 0; height: 100vh; display: grid; place-content: center; justify-items: center; gap: 14px;
    font: 13px/20px system-ui, sans-serif; color: light-dark(#5b5f6b, #a0a4b0);
    background: light-dark(#fafafb, #0d0e12); -webkit-app-region: drag }
  i { width: 120px; height: 2px; border-radius: 2px; overflow: hidden; background: light-dark(#e3e4e9, #24262e) }
  i::after { content: ''; display: block; width: 40px; height: 100%; border-radius: inherit;
    background: light-dark(#3554c0, #7f9cf5); animation: sweep 1.2s ease-in-out infinite alternate }
  @keyframes sweep { to { transform: translateX(80px) } }
  @media (prefers-reduced-motion) { i::after { animation-duration: 4s } }
</style>
</head>
<body>
<i></i>
<p role="status">Preparing your workspace. The first start takes a moment.</p>
<script>
  const look = () => fetch(location.href).then(({ ok }) => (ok ? location.reload() : look()))
  look()
</script>
</body>
</html>`
