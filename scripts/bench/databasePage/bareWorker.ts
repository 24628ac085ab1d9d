/** The floor of `bulk-save`: the same records come by the same way and are put into a table, and that is all. */
addEventListener('message', ({ data }: MessageEvent<{ id: string }[]>) => {
  const name = crypto.randomUUID()
  const opening = indexedDB.open(name, 1)
  opening.onupgradeneeded = () => {
    const table = opening.result.createObjectStore('documents', { keyPath: 'id' })
    table.createIndex('filepath', 'filepath', { unique: true })
  }
  opening.onsuccess = () => {
    const database = opening.result
    const transaction = database.transaction('documents', 'readwrite')
    for (const record of data) transaction.objectStore('documents').put(record)
    transaction.oncomplete = () => {
      postMessage('stored')
      database.close()
      indexedDB.deleteDatabase(name)
    }
  }
})
