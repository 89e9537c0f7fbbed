/** Configuration of the phone apps, which show the built client in a web view. */
export default {
  appId: 'app.ruvo',
  appName: 'Ruvo',
  webDir: 'dist/native',
  backgroundColor: '#46233F',
  // The page extends behind the system bars. Without this hint, Android moves it there only once it has loaded.
  plugins: { SystemBars: { initialViewportFitValueHint: 'cover' } },
}
