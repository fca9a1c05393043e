-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_add_candidates(p_workspace_id uuid, p_people jsonb) returns int
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  if jsonb_array_length(p_people) > 5000 then raise exception 'These are more than 5,000 people. Bring them in parts.' using errcode = 'PT422'; end if;
  perform set_config('app.is_quiet', 'on', true);
  insert into public.examora_candidates (workspace_id, name, email, tags, notes, status)
  select distinct on (lower(trim(p ->> 'email'))) p_workspace_id, left(trim(p ->> 'name'), 300), lower(trim(p ->> 'email')),
    array(select jsonb_array_elements_text(app.list(p -> 'tags'))), nullif(trim(p ->> 'notes'), ''), coalesce(nullif(p ->> 'status', ''), 'invited')
  from jsonb_array_elements(p_people) p on conflict do nothing;
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.examora_add_candidates(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
