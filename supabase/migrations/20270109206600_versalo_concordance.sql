-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function versalo_concordance(uuid,text,text,text,text);

create or replace function public.versalo_concordance(
  p_workspace_id uuid, p_term text, p_in text, p_from text default null, p_to text default null, p_part int default 0
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_pattern constant text := '%' || regexp_replace(trim(p_term), '([\\%_])', '\\\1', 'g') || '%';
  v_table constant regclass := case p_in when 'segments' then 'public.versalo_segments' else 'public.versalo_translation_memory' end;
  -- Blocks of the table.
  v_size constant int := 3000;
  v_start constant tid := format('(%s,0)', p_part::bigint * v_size);
  v_end constant tid := format('(%s,0)', (p_part::bigint + 1) * v_size);
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  if trim(p_term) = '' or p_part < 0 or p_part > 100000 or p_part::bigint * v_size >= greatest(1, pg_relation_size(v_table) / 8192) then return null; end if;
  if p_in = 'segments' then
    return (
      select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
        select s.id, 'segment' as source, s.source_text, s.target_text, f.source_language, t.language as target_language, p.name as project_name,
          f.original_name as file_name, s.status, s.created_at, t.id as translation_id
        from (
          select * from public.versalo_segments where ctid >= v_start and ctid < v_end and (source_text ilike v_pattern or target_text ilike v_pattern)
        ) s join public.versalo_translations t on t.id = s.translation_id
        join public.versalo_files f on f.id = t.file_id join public.versalo_projects p on p.id = t.project_id
        where t.workspace_id = p_workspace_id and t.is_open and t.language = coalesce(p_to, t.language) and f.source_language = coalesce(p_from, f.source_language)
        limit 200
      ) r);
  end if;
  return (
    select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
      select m.id, 'tm' as source, m.source_text, m.target_text, m.source_language, m.target_language, p.name as project_name,
        m.quality_score, m.usage_count, m.created_at
      from (
        select * from public.versalo_translation_memory where ctid >= v_start and ctid < v_end and workspace_id = p_workspace_id
          and (source_text ilike v_pattern or target_text ilike v_pattern)
      ) m left join public.versalo_projects p on p.id = m.project_id
      where m.source_language = coalesce(p_from, m.source_language) and m.target_language = coalesce(p_to, m.target_language)
      order by m.usage_count desc limit 200
    ) r);
end $$;

select app.offer('public.versalo_concordance(uuid,text,text,text,text,integer)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
