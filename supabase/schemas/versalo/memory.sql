-- What was translated once, so that the same words aren't paid for and checked twice.

-- Adds pairs that a service or a person translated: [{"source": "", "target": "", "quality": 70}]. One that is known counts as used, and
-- keeps its better mark.
create or replace function public.remember_translations(
  p_workspace_id uuid, p_from text, p_to text, p_pairs jsonb, p_user_id uuid default null, p_domain text default null, p_project_id uuid default null
) returns void language sql security definer set search_path = '' as $$
  insert into public.versalo_translation_memory as m
    (workspace_id, source_language, target_language, source_text, target_text, quality_score, domain, project_id, created_by)
  select distinct on (r ->> 'source', r ->> 'target') p_workspace_id, p_from, p_to, r ->> 'source', r ->> 'target',
    coalesce((r ->> 'quality')::int, 70), p_domain, p_project_id, p_user_id
  from jsonb_array_elements(p_pairs) r
  where trim(r ->> 'source') <> '' and trim(r ->> 'target') <> '' and length(r ->> 'source') <= 10000 and length(r ->> 'target') <= 20000
  on conflict (workspace_id, source_language, target_language, md5(source_text), md5(target_text)) do update
  set quality_score = greatest(m.quality_score, excluded.quality_score), usage_count = m.usage_count + 1
$$;
select app.offer('public.remember_translations(uuid,text,text,jsonb,uuid,text,uuid)', 'service_role');

-- The best translation known of each of these texts, word for word: [{"source": "", "target": ""}].
create or replace function public.recall_translations(p_workspace_id uuid, p_from text, p_to text, p_texts text[]) returns jsonb
language sql security definer set search_path = '' as $$
  with found as (
    select distinct on (source_text) id, source_text, target_text from public.versalo_translation_memory
    where workspace_id = p_workspace_id and source_language = p_from and target_language = p_to
      and md5(source_text) in (select md5(t) from unnest(p_texts) t) and source_text = any (p_texts)
    order by source_text, quality_score desc, usage_count desc, created_at desc, id
  ), used as (
    update public.versalo_translation_memory m set usage_count = usage_count + 1 from found f where m.id = f.id
  )
  select coalesce(jsonb_agg(jsonb_build_object('source', source_text, 'target', target_text)), '[]') from found
$$;
select app.offer('public.recall_translations(uuid,text,text,text[])', 'service_role');
