-- Who was taken off the list and why, written down with the change itself.
create or replace function app.heraldo_log_suppressed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, severity, subscriber_email, description, created_by)
  select workspace_id,
    case when reason = 'complaint' then 'complaint_received' when source = 'reader' then 'unsubscribe_processed' when reason like '%bounce' then 'bounce_suppression' else 'opt_out' end,
    case when reason = 'complaint' then 'complaint' when source = 'reader' then 'consent' else 'suppression' end,
    case when reason = 'complaint' then 'warning' else 'info' end, case entry_type when 'email' then value end,
    case when reason = 'complaint' then 'Reported a newsletter as spam, and gets none any more.' when source = 'reader' then 'Left by themselves, and gets no newsletter any more.'
      when reason like '%bounce' then 'The address doesn''t work, and is no longer written to.' else format('%s was put on the list of those who aren''t written to.', value) end, auth.uid()
  from changed where coalesce(expires_at > now(), true);
  return null;
end $$;

create or replace function app.heraldo_log_lifted() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, subscriber_email, description, created_by)
  select c.workspace_id, 'opt_in', case when source = 'reader' then 'consent' else 'suppression' end, case entry_type when 'email' then value end,
    case when source = 'reader' then 'Came back by their own choice.' else format('%s can be written to again.', value) end, auth.uid()
  from changed c join public.workspaces w on w.id = c.workspace_id;
  return null;
end $$;

create or replace function app.heraldo_log_confirmed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, subscriber_email, description)
  select new.workspace_id, 'consent_given', 'consent', r.email, format('Confirmed that they want “%s”.', a.name)
  from public.heraldo_subscribers r, public.heraldo_audiences a where r.id = new.subscriber_id and a.id = new.audience_id;
  return null;
end $$;

-- Whoever is forgotten is not named here either.
create or replace function app.heraldo_log_forgotten() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, description, created_by)
  select c.workspace_id, 'data_deletion_request', 'data_rights', format('%s deleted. What they were sent and what they bought stays in the figures, with their address.', case count(*) when 1 then 'One reader was' else count(*) || ' readers were' end), auth.uid()
  from changed c join public.workspaces w on w.id = c.workspace_id group by c.workspace_id;
  return null;
end $$;

create or replace function public.heraldo_resolve_event(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_compliance_log set resolved = true, resolved_at = now(),
    resolved_by = (select coalesce(nullif(trim(display_name), ''), email) from public.profiles where user_id = auth.uid())
  where id = p_id and workspace_id = any (app.my_workspaces('editor')) and not resolved;
  if not found then raise exception 'Only editors of this workspace can do that, and once.' using errcode = '42501'; end if;
end $$;
select app.offer('public.heraldo_resolve_event(uuid)', 'authenticated');

-- Lets an address be written to again that had come back. Whoever left by themselves returns by themselves.
create or replace function public.heraldo_reactivate(p_subscriber_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_reader public.heraldo_subscribers;
begin
  select * into v_reader from public.heraldo_subscribers where id = p_subscriber_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if exists (select from public.heraldo_suppressions where workspace_id = v_reader.workspace_id and entry_type = 'email' and value = lower(v_reader.email) and source = 'reader') then
    raise exception 'They left by themselves, and only they can come back.' using errcode = 'PT409';
  end if;
  delete from public.heraldo_suppressions where workspace_id = v_reader.workspace_id and entry_type = 'email' and value = lower(v_reader.email);
  update public.heraldo_subscribers set bounce_type = null, unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = p_subscriber_id;
end $$;
select app.offer('public.heraldo_reactivate(uuid)', 'authenticated');
