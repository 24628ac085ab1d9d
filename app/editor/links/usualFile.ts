/**
 * Names a file that people keep beside their pages: "Scans/paper.pdf", "notes.md#Costs", "Bill #12.pdf", but neither
 * "example.com/report.pdf" nor "p.12". The first group is its path.
 */
export const usualFile =
  /^(?![^\s/]+\.[a-z]{2,}\/)([^:?]*[^:?/]\.(?:pdf|docx?|xlsx?|pptx?|od[pst]|rtf|txt|md|csv|html?|png|jpe?g|heic|gif|webp|svg|mp[34]|m4[av]|wav|ogg|mov|avi|mkv|webm|zip|epub))(?:[?#].*)?$/i
