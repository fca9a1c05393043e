-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.versalo_keep_dropped(p_file public.versalo_files, p_ids uuid[]) returns void language sql set search_path = '' as $$
  select public.remember_translations(p_file.workspace_id, p_file.source_language, t.language, jsonb_agg(jsonb_build_object(
    'source', s.source_text, 'target', s.target_text, 'quality', case when s.status = 'draft' then 70 else 80 end)), p_project_id => p_file.project_id)
  from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id
  where s.id = any (p_ids) and s.target_text <> '' and s.status <> 'confirmed'
    and not exists (
      select from public.versalo_segments n join public.versalo_translations o on o.id = n.translation_id where n.former_id = s.id and o.last_number > 0)
  group by t.language
$$;
set check_function_bodies = on;
-- End of the functions.
