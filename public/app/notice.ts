/** The way back from a page that the phone app does not have. */
document.getElementById('back')!.onclick = () => {
  if (history.length > 1) history.back()
  else location.replace('/dashboard/')
}

export {}
