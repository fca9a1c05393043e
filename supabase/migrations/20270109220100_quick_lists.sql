-- What the caller may read of Examora's log, worked out once and not by the rules of every app for each line.
create view app.examora_log as
  select * from public.history
  where app = 'examora' and case
    when is_gone then record_table <> 'examora_settings' and workspace_id = any ((select app.my_workspaces('admin'))::uuid[])
    when record_table in ('examora_candidates', 'examora_invitations', 'examora_assessments') then
      workspace_id = any ((select app.my_exam_workspaces())::uuid[])
      and record_id <> all ((select app.my_own_candidates() || app.my_own_quizzes())::uuid[])
    else record_table in ('examora_team_members', 'examora_settings') and workspace_id = any ((select app.my_exam_workspaces('reviewer'))::uuid[]) end;
grant select on app.examora_log to authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_log(
  p_workspace_id uuid, p_event text default null, p_search text default null, p_before bigint default null, p_most int default 100,
  p_kinds text[] default null
) returns setof public.history language plpgsql stable set search_path = '' as $$
declare v_search constant text := '%' || regexp_replace(nullif(p_search, ''), '([\\%_])', '\\\1', 'g') || '%';
begin
  return query select * from app.examora_log
  where workspace_id = p_workspace_id and (p_event is null or event = p_event) and (p_kinds is null or record_table || ' ' || event = any (p_kinds))
    and (p_before is null or id < p_before) and (v_search is null or concat_ws(e'\n', record_title, actor_name) ilike v_search)
  order by id desc limit least(p_most, 1000);
end $$;

select app.offer('public.examora_log(uuid,text,text,bigint,integer,text[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
