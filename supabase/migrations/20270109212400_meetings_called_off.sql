-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.meeting_changed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.daymark_touch(case when tg_op <> 'INSERT' then old.people else '{}' end || case when tg_op <> 'DELETE' then new.people else '{}' end);
  if tg_op <> 'DELETE' then
    if new.reminder_minutes is not null and new.reminded_until is null then perform app.wake_work('meeting-reminders'); end if;
    if tg_op = 'INSERT' then perform app.happened(new, 'planned', new.people);
    elsif (new.starts_at, new.recurrence_type) is distinct from (old.starts_at, old.recurrence_type) then perform app.happened(new, 'moved', new.people); end if;
  elsif (old.recurrence_type <> 'none' or old.ends_at > now()) and exists (select from public.workspaces where id = old.workspace_id) and not app.is_quiet() then
    -- Or they would sit there alone. It names no record: whoever may not read one gets no notice of it, and this one is gone.
    insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
    select user_id, workspace_id, 'daymark', 'deleted', 'A meeting is cancelled', old.title, 'info', 'schedule', 'workspace_meetings', '{}'
    from public.workspace_members where workspace_id = old.workspace_id and user_id = any (old.people) and user_id is distinct from auth.uid() and role <> 'guest';
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.
