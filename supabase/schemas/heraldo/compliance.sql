-- Who was taken off the list and why, written down with the change itself.
create or replace function app.heraldo_log_suppressed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_write_suppressed(c) from changed c;
  return null;
end $$;

create or replace function app.heraldo_write_suppressed(p public.heraldo_suppressions) returns void
language sql security definer set search_path = '' as $$
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, severity, subscriber_email, description, created_by)
  select p.workspace_id,
    case when p.reason = 'complaint' then 'complaint_received' when p.source = 'reader' then 'unsubscribe_processed' when p.reason like '%bounce' then 'bounce_suppression' else 'opt_out' end,
    case when p.reason = 'complaint' then 'complaint' when p.source = 'reader' then 'consent' else 'suppression' end,
    case when p.reason = 'complaint' then 'warning' else 'info' end, case p.entry_type when 'email' then p.value end,
    case when p.reason = 'complaint' then 'Reported a newsletter as spam, and gets none any more.' when p.source = 'reader' then 'Left by themselves, and gets no newsletter any more.'
      when p.reason like '%bounce' then 'The address doesn''t work, and is no longer written to.' else format('%s was put on the list of those who aren''t written to.', p.value) end, auth.uid()
  where coalesce(p.expires_at > now(), true)
$$;

create or replace function app.heraldo_log_lifted() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_write_lifted(c) from changed c;
  return null;
end $$;

create or replace function app.heraldo_write_lifted(p public.heraldo_suppressions) returns void
language sql security definer set search_path = '' as $$
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, subscriber_email, description, created_by)
  select id, 'opt_in', case when p.source = 'reader' then 'consent' else 'suppression' end, case p.entry_type when 'email' then p.value end,
    case when p.source = 'reader' then 'Came back by their own choice.' else format('%s can be written to again.', p.value) end, auth.uid()
  -- One that is being deleted itself takes everything along.
  from public.workspaces where id = p.workspace_id and coalesce(p.expires_at > now(), true)
$$;

-- An entry that names another address, or has run out, lifts the one before. One who was on the list and now leaves, or
-- complains, says something new.
create or replace function app.heraldo_log_moved() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_other constant boolean := (new.entry_type, new.value) is distinct from (old.entry_type, old.value);
  v_held constant boolean := coalesce(old.expires_at > now(), true);
  v_holds constant boolean := coalesce(new.expires_at > now(), true);
begin
  if v_is_other or v_held and not v_holds then perform app.heraldo_write_lifted(old); end if;
  if v_is_other or v_holds and not v_held or (new.source, new.reason) is distinct from (old.source, old.reason) then perform app.heraldo_write_suppressed(new); end if;
  return null;
end $$;

-- The same, for a reader whom somebody unsubscribes or brings back without that list.
create or replace function app.heraldo_log_by_hand() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.unsubscribed_at is null then
    perform app.heraldo_write_lifted(app.heraldo_entry_for(new));
  else
    perform app.heraldo_write_suppressed(app.heraldo_entry_for(new));
  end if;
  return null;
end $$;

create or replace function app.heraldo_entry_for(p_reader public.heraldo_subscribers) returns public.heraldo_suppressions
language sql immutable set search_path = '' as $$
  select jsonb_populate_record(null::public.heraldo_suppressions, jsonb_build_object(
    'workspace_id', p_reader.workspace_id, 'entry_type', 'email', 'value', lower(p_reader.email), 'reason', 'manual', 'source', 'manual'))
$$;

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
  if not found then perform app.heraldo_write_lifted(app.heraldo_entry_for(v_reader)); end if;
  update public.heraldo_subscribers set bounce_type = null, unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = p_subscriber_id;
end $$;
select app.offer('public.heraldo_reactivate(uuid)', 'authenticated');
