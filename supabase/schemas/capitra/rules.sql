-- What happens in a round is told once: to colleagues, and to the rules that wait for it.

-- A file, and the next round, bring many at once: those set off nothing.
create or replace function app.capitra_tell_of_new() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.capitra_investors;
begin
  if (select count(*) from added) > 1 then return null; end if;
  select * into v from added;
  if v.id is not null then
    perform app.happened(v, 'investor_added', app.workspace_team(v.workspace_id), jsonb_build_object('notice', v.name || ' was added'));
  end if;
  return null;
end $$;

create or replace function app.capitra_tell_of_change() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.stage <> old.stage then
    perform app.happened(new, 'stage_change', p_details => jsonb_build_object('from', old.stage, 'to', new.stage));
  end if;
  if new.warmth <> old.warmth then
    perform app.happened(new, 'warmth_change', p_details => jsonb_build_object('from', old.warmth, 'to', new.warmth));
  end if;
  if coalesce(new.committed_total, 0) > coalesce(old.committed_total, 0) then
    perform app.happened(new, 'commitment_received', app.workspace_team(new.workspace_id),
      jsonb_build_object('from', old.committed_total, 'to', new.committed_total, 'notice', new.name || ' committed'));
  end if;
  if coalesce(new.wired_total, 0) > coalesce(old.wired_total, 0) then
    perform app.happened(new, 'wire_received', app.workspace_team(new.workspace_id),
      jsonb_build_object('from', old.wired_total, 'to', new.wired_total, 'notice', 'Money arrived from ' || new.name));
  end if;
  -- Whoever said no, or was deleted, gets nothing more by itself.
  if new.passed_on is not null and old.passed_on is null or new.deleted_at is not null and old.deleted_at is null then
    perform app.capitra_end_runs(new.id);
  end if;
  return null;
end $$;

create or replace function app.capitra_tell_of_activity() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_activities;
  v_investor public.capitra_investors;
begin
  -- Where nobody reads the mailbox, people write down who answered.
  perform app.capitra_end_runs(i.id) from public.capitra_investors i
  where (i.id, i.workspace_id) in (select investor_id, workspace_id from added where type = 'email_received' and not details ? 'letter');
  if (select count(*) from added) > 1 then return null; end if;
  select * into v from added;
  -- Amounts tell of themselves, letters of what becomes of them.
  if v.id is null or v.type in ('commitment', 'wire_received') or v.details ? 'letter' then return null; end if;
  select * into v_investor from public.capitra_investors where id = v.investor_id and workspace_id = v.workspace_id;
  if v_investor.id is null then return null; end if;
  if v.status = 'scheduled' then
    perform app.happened(v_investor, 'meeting_scheduled', app.workspace_team(v.workspace_id),
      jsonb_build_object('notice', 'A meeting is planned', 'message', v.title));
  else
    perform app.notify(v_investor, 'activity_logged', app.workspace_team(v.workspace_id),
      jsonb_build_object('notice', v.title, 'message', coalesce(v_investor.firm, v_investor.name)));
  end if;
  return null;
end $$;

-- What a rule, or a step of a sequence, does with an investor.
create or replace function app.capitra_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.capitra_investors;
  v_known jsonb;
begin
  select * into v from public.capitra_investors where id = p_record_id;
  if v.deleted_at is not null then return; end if;
  v_known := jsonb_build_object('name', split_part(v.name, ' ', 1), 'firm', v.firm, 'stage', v.stage);
  case p_action
    when 'send_email' then
      perform app.capitra_write_later(v, p_settings ->> 'subject', p_settings ->> 'message');
    when 'share_dataroom' then
      perform app.capitra_write_later(v, p_settings ->> 'subject', p_settings ->> 'message', true);
    when 'create_task' then
      insert into public.capitra_entries (workspace_id, kind, data)
      values (v.workspace_id, 'task', jsonb_build_object('round_id', v.round_id, 'investor_id', v.id, 'status', 'open',
        'title', left(app.filled(p_settings ->> 'title', v_known), 500), 'due_on', app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days')));
    when 'notify_team' then
      perform app.notify(v, 'rule', app.workspace_team(v.workspace_id) || auth.uid(),
        jsonb_build_object('notice', left(app.filled(p_settings ->> 'message', v_known), 500)));
    when 'schedule_followup' then
      perform app.change_by_rule('public.capitra_investors', v.id,
        jsonb_build_object('next_follow_up_date', app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days')));
    when 'update_stage' then
      perform app.change_by_rule('public.capitra_investors', v.id, jsonb_build_object('stage', p_settings ->> 'stage'));
    when 'add_tag' then
      if not (p_settings ->> 'tag') = any (v.tags) then
        perform app.change_by_rule('public.capitra_investors', v.id, jsonb_build_object('tags', v.tags || (p_settings ->> 'tag')));
      end if;
    when 'log_activity' then
      insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, date)
      values (v.workspace_id, v.round_id, v.id, 'note', left(app.filled(p_settings ->> 'title', v_known), 1000), app.workspace_day(v.workspace_id));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

-- A letter in the name of whoever is acting. The server writes it, as it knows where answers are counted.
create or replace function app.capitra_write_later(p_investor public.capitra_investors, p_subject text, p_text text, p_with_room boolean default false)
returns void language plpgsql security definer set search_path = '' as $$
begin
  if coalesce(trim(p_investor.email), '') = '' then raise exception '% has no e-mail address.', p_investor.name; end if;
  if app.is_suppressed(p_investor.workspace_id, p_investor.email) then
    raise exception '% can’t be written to: the mail came back, or they asked for no more.', p_investor.name;
  end if;
  perform public.schedule_work('capitra-letter', jsonb_build_object('investor_id', p_investor.id, 'author_id', auth.uid(),
    'subject', p_subject, 'text', p_text, 'with_room', p_with_room, 'lane', p_investor.id));
end $$;

-- Its author, or who runs the workspace once they have left, hears why a letter that was written by itself didn't go out.
create or replace function public.capitra_tell_of_letter(p_investor_id uuid, p_author_id uuid, p_reason text) returns void
language sql security definer set search_path = '' as $$
  select app.notify(i, 'email_failed', array[app.first_here(i.workspace_id, p_author_id)], jsonb_build_object('severity', 'warning',
    'notice', format('The letter to %s was not sent', i.name), 'message', p_reason))
  from public.capitra_investors i where i.id = p_investor_id
$$;
select app.offer('public.capitra_tell_of_letter(uuid,uuid,text)', 'service_role');

-- Begins a sequence for some investors, in the name of whoever adds them. Whoever is in it already goes on where they are.
create or replace function public.capitra_enroll(p_rule_id uuid, p_investors uuid[]) returns int
language plpgsql set search_path = '' as $$
declare v_found uuid[];
begin
  select coalesce(array_agg(i.id), '{}') into v_found
  from public.capitra_investors i join public.rules r on r.workspace_id = i.workspace_id and r.app = 'capitra/sequences'
  where r.id = p_rule_id and i.id = any (p_investors[:500]) and i.deleted_at is null and i.passed_on is null
    and trim(i.email) <> '' and i.workspace_id = any (app.my_workspaces('editor'));
  return app.begin_rule(p_rule_id, v_found);
end $$;
select app.offer('public.capitra_enroll(uuid,uuid[])', 'authenticated');
