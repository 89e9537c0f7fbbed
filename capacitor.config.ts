/** Configuration of the phone apps, which show the built client in a web view. */
export default {
  appId: 'app.ruvo',
  appName: 'Ruvo',
  webDir: 'dist/native',
  backgroundColor: '#46233F',
}
