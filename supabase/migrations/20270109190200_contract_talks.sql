-- Contracts are negotiated round by round, and looked at from above.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.pactora_morning(p_workspace_id uuid, p_since date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_since constant date := coalesce(p_since, v_today - 1);
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  update public.pactora_contracts set status = 'active', former_end = null
  where workspace_id = p_workspace_id and (status = 'signed' and effective_date <= v_today
    or status = 'renewed' and coalesce(former_end, '-infinity') < v_today);
  perform app.pactora_renew_by_itself(p_workspace_id, v_today);
  update public.pactora_contracts set status = 'expired'
  where workspace_id = p_workspace_id and status = 'active' and expiration_date < v_today and not auto_renew;

  perform app.pactora_remind_of_dates(p_workspace_id, v_since, v_today);
  perform app.pactora_remind_of_obligations(p_workspace_id, v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expiring_soon', 'expiration_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'renewal_deadline_approaching', 'renewal_notice_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expired', 'expiration_date', v_since, v_today);
  perform app.pactora_start_waiting_rules(p_workspace_id, v_since, v_today);
  perform app.pactora_shorten_log(p_workspace_id);
end $$;

select app.offer('public.pactora_morning(uuid,date)', 'service_role');

create or replace function app.pactora_remind_of_dates(p_workspace_id uuid, p_since date, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_expiry constant int := coalesce(app.whole(app.pactora_setting(p_workspace_id, 'notif.expirationWarningDays')), 0);
  v_renewal constant int := coalesce(app.whole(app.pactora_setting(p_workspace_id, 'notif.renewalReminderDays')), 0);
begin
  for v in
    with due as materialized (
      select c, event, day from public.pactora_contracts c cross join lateral (values
        ('expires', expiration_date, case when not auto_renew then v_expiry end), ('notice_ends', renewal_notice_date, v_renewal)) d (event, day, days)
      where workspace_id = p_workspace_id and archived_at is null and status = any ('{signed,active,renewed}')
        -- What passed while nothing ran is told as well.
        and day > p_since and day <= p_today + days
    )
    select event, app.pactora_keeper(c) as person, array_agg(c order by day, (c).id) as contracts, min(day) as day, bool_and((c).auto_renew) as renews,
      min((c).title) as title
    from due where app.pactora_is_new((c).id, (c).id, event, day) group by 1, 2
  loop
    perform app.notify(v.contracts, v.event, array[v.person], jsonb_build_object('severity', 'warning',
      'notice', format(case when v.event = 'expires' then '“%s” ends on %s' when v.renews then '“%s” renews itself unless you give notice by %s'
        else 'The last day for notice on “%s” is %s' end, v.title, app.written_day(v.day)),
      'notices', case v.event when 'expires' then '%s contracts end soon' else 'Notice periods of %s contracts end soon' end)
      || case when cardinality(v.contracts) > 1 then '{"place": "renewals"}' else '{}' end::jsonb);
  end loop;
end $$;

create or replace function app.pactora_remind_of_obligations(p_workspace_id uuid, p_since date, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_days constant int := coalesce(app.whole(app.pactora_setting(p_workspace_id, 'notif.obligationReminderDays')), 0);
begin
  for v in
    with due as materialized (
      select c, o from public.pactora_obligations o join public.pactora_contracts c on c.id = o.contract_id
      where o.workspace_id = p_workspace_id and o.status = any ('{upcoming,in_progress,overdue}') and c.archived_at is null
        and c.status <> all ('{cancelled,terminated}') and o.due_date > p_since and o.due_date <= p_today + v_days
    )
    select app.pactora_keeper(c, (o).owner_id) as person, array_agg(distinct (c).id) as ids,
      array_agg((o).title order by (o).due_date, (o).id) as titles, min((o).due_date) as day
    from due where app.pactora_is_new((c).id, (o).id, 'due', (o).due_date) group by 1
  loop
    perform app.notify(array(select c from public.pactora_contracts c where id = any (v.ids) order by id), 'obligation_due', array[v.person],
      jsonb_build_object('place', 'obligations', 'message', array_to_string(v.titles[:10], ', ')) || (
        select jsonb_build_object('notice', words, 'notices', replace(words, '%', '%%')) from (select case cardinality(v.titles)
          when 1 then format('“%s” is due on %s', v.titles[1], app.written_day(v.day))
          else cardinality(v.titles) || ' obligations are due soon' end as words) w));
  end loop;
end $$;

create or replace function public.start_negotiation_round(p_contract_id uuid, p_title text default null, p_notes text default '')
returns public.pactora_negotiation_rounds language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_number int;
  v_round public.pactora_negotiation_rounds;
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) then
    raise exception 'You can''t change this contract, or it no longer exists.' using errcode = '42501';
  end if;
  select * into v from public.pactora_contracts where id = p_contract_id for no key update;
  select coalesce(max(round_number), 0) + 1 into v_number from public.pactora_negotiation_rounds where contract_id = v.id;
  insert into public.pactora_negotiation_rounds (contract_id, workspace_id, round_number, title, notes, initiated_by)
  values (v.id, v.workspace_id, v_number, coalesce(p_title, 'Round ' || v_number), p_notes, auth.uid()) returning * into v_round;
  update public.pactora_contracts set status = 'negotiation' where id = v.id and status = 'draft';
  perform app.happened(v, 'negotiation_started', array[v.owner_id], jsonb_build_object('message', v_round.title,
    'notice', format('A round of negotiation on “%s” has begun', v.title), 'place', format('contracts/%s/negotiation', v.id)));
  return v_round;
end $$;

select app.offer('public.start_negotiation_round(uuid,text,text)', 'authenticated');

create or replace function app.pactora_close_round() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.status <> old.status and new.status = any ('{agreed,rejected,withdrawn}') then
    new.closed_at := now();
    perform app.happened(c, 'round_' || new.status, array[c.owner_id], jsonb_build_object('message', new.title,
      'notice', format('“%s” on “%s” is %s', new.title, c.title, new.status), 'place', format('contracts/%s/negotiation', c.id)))
    from public.pactora_contracts c where id = new.contract_id;
  end if;
  return new;
end $$;

create or replace function app.pactora_tell_of_redline() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.pactora_negotiation_rounds where id = new.round_id and closed_at is not null and status <> 'open') then
    raise exception 'This round is over. Begin another one.' using errcode = 'PT409', detail = 'closed';
  end if;
  perform app.happened(c, 'amendment_requested', array[c.owner_id], jsonb_build_object('message', coalesce(new.proposed_text, new.comment),
    'notice', format('A change of “%s” is asked for', c.title), 'place', format('contracts/%s/negotiation', c.id)))
  from public.pactora_contracts c where id = new.contract_id;
  return null;
end $$;

create or replace function public.contract_calendar(p_workspace_id uuid, p_from date, p_to date) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_strip_nulls(jsonb_build_object('id', prefix || '-' || id, 'date', day, 'type', type, 'title', title,
    'contractId', contract_id, 'contractTitle', contract_title, 'status', status)) order by place, title, id), '[]')
  from (
    select 1 as place, d.prefix, c.id, d.day, d.type, c.title || d.words as title, c.id as contract_id, c.title as contract_title, null as status
    from public.pactora_contracts c cross join lateral (values
      ('start', 'start', effective_date, ' starts'), ('exp', 'expiration', expiration_date, ' expires'),
      ('ren', 'renewal_deadline', renewal_notice_date, ' renewal deadline')) d (prefix, type, day, words)
    where workspace_id = p_workspace_id and archived_at is null and d.day between p_from and p_to
    union all
    select 2, 'obl', o.id, o.due_date, 'obligation', o.title, o.contract_id, coalesce(c.title, 'Unknown'), o.status
    from public.pactora_obligations o left join public.pactora_contracts c on c.id = o.contract_id
    where o.workspace_id = p_workspace_id and o.due_date between p_from and p_to and o.status <> all ('{completed,waived}')
  ) e
$$;

select app.offer('public.contract_calendar(uuid,date,date)', 'authenticated');

create or replace function public.contract_dates(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(id, title, effective_date, expiration_date, auto_renew, renewal_notice_date) order by title, id), '[]')
  from public.pactora_contracts where workspace_id = p_workspace_id and archived_at is null and status = any ('{signed,active,renewed,expired}')
$$;

select app.offer('public.contract_dates(uuid)', 'authenticated');

create or replace function app.pactora_lapse_playbook() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.approved_at := null;
  new.approved_by := null;
  return new;
end $$;

create or replace function public.approve_playbook(p_id uuid, p_seen timestamptz) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.pactora_playbooks;
begin
  select * into v from public.pactora_playbooks where id = p_id and workspace_id = any (app.my_workspaces('admin')) for update;
  if v.id is null then
    raise exception 'Only admins approve playbooks.' using errcode = '42501';
  elsif v.updated_at is distinct from p_seen then
    raise exception 'This playbook has changed since you opened it. Look at it once more.' using errcode = 'PT409', detail = 'changed';
  end if;
  update public.pactora_playbooks set approved_at = now(), approved_by = auth.uid() where id = p_id;
end $$;

select app.offer('public.approve_playbook(uuid,timestamp with time zone)', 'authenticated');

create or replace function app.pactora_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_known jsonb;
begin
  select * into v from public.pactora_contracts where id = p_record_id;
  v_known := to_jsonb(v) || p_details || jsonb_build_object(
    'days', coalesce(p_details -> 'days_before', p_details -> 'days_after', p_details -> 'days_pending'));
  case p_action
    when 'tag_contract' then perform public.change_tags('pactora_contracts', array[p_record_id], p_settings ->> 'tag');
    when 'archive_contract' then
      perform app.change_by_rule('public.pactora_contracts', p_record_id, jsonb_build_object('archived_at', now()));
    when 'send_notification' then
      perform app.notify(v, 'rule', array[app.pactora_keeper(v)], jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'escalate_approval' then
      if not v.id = any (app.open_contracts(array[v.id], true)) then
        raise exception 'Whoever wrote this rule may not change this.' using errcode = '42501';
      end if;
      perform app.escalate_approvals('pactora_approvals', v.id);
    when 'create_obligation' then
      insert into public.pactora_obligations (workspace_id, contract_id, title, due_date, owner_id)
      values (v.workspace_id, v.id, app.filled(p_settings ->> 'title', v_known),
        app.workspace_day(v.workspace_id) + coalesce(app.whole(p_settings ->> 'days'), 0), v.owner_id);
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;
set check_function_bodies = on;
-- End of the functions.

-- The database numbers rounds, and says what became of them and of each change.
revoke insert, update on public.pactora_negotiation_rounds from authenticated;
grant update (title, notes, status) on public.pactora_negotiation_rounds to authenticated;
revoke insert, update on public.pactora_redlines from authenticated;
grant insert (id, round_id, contract_id, clause_id, change_type, original_text, proposed_text, comment, proposed_by, party_side, severity, position)
  on public.pactora_redlines to authenticated;
create trigger close before update of status on public.pactora_negotiation_rounds for each row execute function app.pactora_close_round();
create trigger tell after insert on public.pactora_redlines for each row execute function app.pactora_tell_of_redline();

revoke insert, update on public.pactora_playbooks from authenticated;
grant insert (id, workspace_id, name, description, contract_types, positions, is_active),
  update (name, description, contract_types, positions, is_active) on public.pactora_playbooks to authenticated;
create trigger lapse before update on public.pactora_playbooks for each row
  when ((old.name, old.contract_types, old.positions) is distinct from (new.name, new.contract_types, new.positions))
  execute function app.pactora_lapse_playbook();
