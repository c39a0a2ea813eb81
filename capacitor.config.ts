/** The shell around the built app on phones. */
export default {
  appId: 'com.morvanta.app',
  appName: 'Morvanta',
  webDir: 'dist',
  // Where a page allows it: most keep their size.
  zoomEnabled: true,
  // Dark texts on the light bar, whatever the phone's own appearance is.
  plugins: { SystemBars: { style: 'LIGHT' } },
}
