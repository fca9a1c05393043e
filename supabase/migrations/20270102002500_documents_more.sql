-- Whoever reads a document may say what they think of it: people with no more than the right to read are
-- often those who are asked to look it over.
alter policy add on public.scrivana_comments
  with check (document_id in (select id from public.scrivana_documents));
alter policy change on public.scrivana_comments
  using (document_id in (select id from public.scrivana_documents));
alter policy remove on public.scrivana_comments
  using (document_id in (select id from public.scrivana_documents));
