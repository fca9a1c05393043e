-- Documents are found in their list as everywhere else: whoever types "Zurich" means "Zürich".
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.documents_with(p_workspace_id uuid, p_words text[]) returns setof uuid
language sql stable set search_path = '' as $$
  select id from public.scrivana_documents
  where workspace_id = p_workspace_id and app.has_words(search_text, p_words)
  order by updated_at desc, id
$$;

select app.offer('public.documents_with(uuid,text[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
