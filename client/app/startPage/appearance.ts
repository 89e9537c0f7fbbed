// Runs before the style sheet loads, so that the page is never painted in the wrong colours.
try {
  const appearance = localStorage.getItem('ruvo.appearance')
  const theme = localStorage.getItem('ruvo.theme')
  const isDark = appearance === 'dark' || (appearance === 'system' && matchMedia('(prefers-color-scheme: dark)').matches)
  if (isDark) document.documentElement.dataset.mode = 'dark'
  if (theme) document.documentElement.dataset.theme = theme
} catch {
  // Without storage, the page starts in the default colours.
}
