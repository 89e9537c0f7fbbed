/** The phone apps: the built client in a web view of their own. */
export default {
  appId: 'app.ruvo',
  appName: 'Ruvo',
  webDir: 'dist/native',
  backgroundColor: '#46233F',
}
