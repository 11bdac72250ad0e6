/** The button that leads back from a page the phone app doesn't have. */
document.getElementById('back')!.onclick = () => {
  if (history.length > 1) history.back()
  else location.replace('/dashboard/')
}

export {}
