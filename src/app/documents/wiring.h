// Joins what works without a window: documents, their history, and the formats.
#pragma once

// Fills the hooks and tables through which the documents reach what is built on them. A second call changes nothing.
void WireDocuments();
