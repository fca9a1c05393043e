-- Each time that a ticket was solved: by whom, and what that took.
create table app.assistra_solutions (
  ticket_id uuid not null references public.assistra_tickets (id) on delete cascade,
  solved_at timestamptz not null,
  reopened_at timestamptz,
  -- Who has left since solved it all the same.
  assignee_id uuid,
  took interval not null,
  primary key (ticket_id, solved_at)
);

-- What is known of the time until now: the history says when tickets were opened again, and not who had them then.
with solved as (
  select t.id, t.assignee_id, t.created_at, min(h.created_at) as solved_at, opened.at as reopened_at
  from public.assistra_tickets t join public.history h on h.record_id = t.id and h.record_table = 'assistra_tickets' and h.event = 'resolved',
    lateral (select min(created_at) as at from public.history where record_id = t.id and event = 'reopened' and created_at > h.created_at) opened
  where opened.at is not null
  group by t.id, opened.at
  union all
  select id, assignee_id, created_at, resolved_at, null from public.assistra_tickets where resolved_at is not null
)
insert into app.assistra_solutions (ticket_id, solved_at, reopened_at, assignee_id, took)
select id, solved_at, reopened_at, assignee_id, greatest(interval '0', solved_at - created_at - coalesce(
  sum(reopened_at - solved_at) over (partition by id order by solved_at rows between unbounded preceding and 1 preceding), interval '0'))
from solved on conflict do nothing;

-- Who got a customer's mail besides us.
alter table public.assistra_messages add column copied text[] not null default '{}' check (cardinality(copied) <= 50);

-- Where a measured key result started from, and the figure that each check-in told. What people typed as its percentage
-- says where it started until now.
alter table public.organization_goals add column start_value numeric check (abs(start_value) < 1e15);
grant insert (start_value), update (start_value) on public.organization_goals to authenticated;
update public.organization_goals set start_value = round((current_value - progress / 100.0 * target_value) / (1 - progress / 100.0), 2)
where parent_goal_id is not null and progress between 1 and 99 and current_value <> target_value
  and abs(current_value) < 1e12 and abs(target_value) < 1e12;
alter table public.organization_goal_checkins
  add column current_value numeric check (abs(current_value) < 1e15),
  add column former_value numeric;

-- With a limit below nothing, nobody could ask a model any more.
update public.app_settings set value = value || '{"monthly_usd_cap": 0}'
where key = 'ai' and jsonb_path_exists(value, '$.monthly_usd_cap ? (@ < 0)');
alter table public.app_settings add check (key <> 'ai' or not jsonb_path_exists(value, '$.monthly_usd_cap ? (@ < 0)'));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function save_app_setting(text,jsonb,jsonb);

drop function app.log_organization(uuid,text,uuid,jsonb);

create or replace function app.assistra_receive(p_ticket public.assistra_tickets, p_mail jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_contact public.assistra_contacts;
begin
  -- Their entry may have been deleted. Whoever writes again can be answered again.
  if p_ticket.contact_id is null and p_mail ->> 'email' ~ '^[^\s@,;<>]+@[^\s@,;<>]+$' and length(p_mail ->> 'email') <= 320 then
    p_ticket.contact_id := app.assistra_contact(p_ticket.workspace_id, jsonb_build_object('email', p_mail -> 'email', 'name', p_mail -> 'name'));
    update public.assistra_tickets set contact_id = p_ticket.contact_id where id = p_ticket.id;
  end if;
  select * into v_contact from public.assistra_contacts where id = p_ticket.contact_id;
  -- What is answered did arrive.
  update public.assistra_messages set delivery = 'sent', delivery_error = null
  where letter_id = app.as_id(p_mail ->> 'letter_id') and delivery = 'uncertain';
  insert into public.assistra_messages (workspace_id, ticket_id, body, earlier, sender_type, sender_name, sender_email, copied, is_automatic, mail_id, mail_digest)
  values (p_ticket.workspace_id, p_ticket.id, left(coalesce(nullif(trim(p_mail ->> 'text', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_mail ->> 'earlier', ''), 100000), 'customer',
    -- Where a mail names nobody but its address, we know them better.
    left(coalesce(nullif(nullif(p_mail ->> 'name', ''), p_mail ->> 'email'), case when lower(p_mail ->> 'email') is distinct from lower(v_contact.email) then p_mail ->> 'email' end, v_contact.name), 300),
    left(coalesce(p_mail ->> 'email', v_contact.email), 320), app.assistra_texts(p_mail -> 'copied'),
    coalesce((p_mail ->> 'is_automatic')::boolean, false), left(nullif(p_mail ->> 'mail_id', ''), 500), p_mail ->> 'digest')
  on conflict (workspace_id, mail_id, mail_digest) where mail_id is not null do nothing returning id into v_id;
  insert into public.assistra_attachments (workspace_id, message_id, file_name, file_size, file_key)
  select p_ticket.workspace_id, v_id, left(f ->> 'name', 500), (f ->> 'size')::bigint, f ->> 'key'
  from jsonb_array_elements(app.list(p_mail -> 'files')) f
  where v_id is not null and not (
    -- The picture of a signature comes with every mail, and is shown with the first one. Its key ends with what it holds.
    coalesce((f ->> 'is_within_text')::boolean, false) and exists (
      select from public.assistra_attachments a join public.assistra_messages m on m.id = a.message_id
      where m.ticket_id = p_ticket.id and m.id <> v_id and lower(m.sender_email) = lower(p_mail ->> 'email')
        and right(a.file_key, 32) = right(f ->> 'key', 32)));
end $$;

create or replace function public.assistra_take_mail(p_mailbox_id uuid, p_validity text, p_uid bigint, p_mail jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_mailbox public.assistra_mailboxes;
  v_ticket public.assistra_tickets;
begin
  select * into v_mailbox from public.assistra_mailboxes where id = p_mailbox_id for update;
  if v_mailbox.id is null or v_mailbox.validity = p_validity and v_mailbox.last_uid >= p_uid then return; end if;
  update public.assistra_mailboxes set validity = p_validity, last_uid = p_uid where id = p_mailbox_id;
  if p_mail is null or exists (
    select from public.assistra_messages
    where workspace_id = v_mailbox.workspace_id and mail_id = p_mail ->> 'mail_id' and mail_digest is not distinct from p_mail ->> 'digest') then return; end if;
  select * into v_ticket from public.assistra_tickets
  where id = app.assistra_ticket_of(app.as_id(p_mail ->> 'letter_id')) and workspace_id = v_mailbox.workspace_id;
  if v_ticket.id is null then
    -- "I forgot to say …", or somebody in copy who answers to all. A mail's id proves something only for who wrote or got it.
    select t.* into v_ticket from public.assistra_messages m join public.assistra_tickets t on t.id = m.ticket_id
    where m.workspace_id = v_mailbox.workspace_id and m.mail_id = any (app.assistra_texts(p_mail -> 'answered'))
      and lower(p_mail ->> 'email') in (select lower(who) from unnest(m.copied || m.sender_email) who)
    order by m.created_at desc limit 1;
  end if;
  if v_ticket.id is null then
    v_ticket := app.assistra_open_ticket(v_mailbox.workspace_id, jsonb_build_object(
      'subject', p_mail -> 'subject', 'description', p_mail -> 'text', 'channel', 'email', 'is_automatic', p_mail -> 'is_automatic',
      'contact', jsonb_build_object('email', p_mail -> 'email', 'name', p_mail -> 'name')));
  end if;
  perform app.assistra_receive(v_ticket, p_mail);
end $$;

select app.offer('public.assistra_take_mail(uuid,text,bigint,jsonb)', 'service_role');

create or replace function public.assistra_report(p_workspace_id uuid, p_from timestamptz, p_to timestamptz, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return (
    with ticket as materialized (
      select t.priority, t.channel, t.created_at, s.solved_at, t.satisfaction_rating,
        extract(epoch from s.took) / 3600 as hours,
        -- Whoever is answered once all is solved has waited for nothing.
        case when t.first_response_at <= coalesce((select min(solved_at) from app.assistra_solutions where ticket_id = t.id), 'infinity')
          then extract(epoch from t.first_response_at - t.created_at) / 3600 end as first_hours,
        coalesce(least(t.first_response_missed_at, t.resolution_missed_at) <= coalesce(s.solved_at, 'infinity'), false)::int as missed,
        case when s.solved_at is null then t.assignee_id else s.assignee_id end as assignee_id
      from public.assistra_tickets t
      left join lateral (
        select * from app.assistra_solutions where ticket_id = t.id and coalesce(reopened_at >= p_to, true) order by solved_at limit 1) s on true
      where t.workspace_id = p_workspace_id and t.created_at >= p_from and t.created_at < p_to
    ), agent as (
      select assignee_id, count(*) as tickets, count(solved_at) as resolved, round(avg(hours), 1) as hours,
        round(avg(satisfaction_rating), 1) as satisfaction, sum(missed) as missed
      from ticket group by 1
    )
    select jsonb_build_object(
      'total', count(*), 'resolved', count(solved_at), 'breaches', coalesce(sum(missed), 0),
      'avgFirstResponseHours', round(avg(first_hours), 1), 'avgResolutionHours', round(avg(hours), 1),
      'avgSatisfaction', round(avg(satisfaction_rating), 1),
      'waiting', (select count(*) from public.assistra_tickets
        where workspace_id = p_workspace_id and waiting_since is not null and status <> 'closed'),
      'agents', (select coalesce(jsonb_agg(jsonb_build_object(
        'assignee_id', coalesce(assignee_id::text, 'unassigned'), 'name', case when assignee_id is not null then app.person_label(assignee_id) end, 'ticketCount', tickets, 'resolvedCount', resolved,
        'avgResolutionHours', hours, 'avgSatisfaction', satisfaction, 'slaBreachCount', missed) order by tickets desc, assignee_id), '[]') from agent),
      'days', (select coalesce(jsonb_agg(jsonb_build_object('day', day, 'created', n) order by day), '[]')
        from (select (created_at at time zone p_zone)::date as day, count(*) as n from ticket group by 1) d),
      'priorities', (select coalesce(jsonb_object_agg(priority, n), '{}') from (select priority, count(*) as n from ticket group by 1) p),
      'channels', (select coalesce(jsonb_object_agg(channel, n), '{}') from (select channel, count(*) as n from ticket group by 1) c))
    from ticket);
end $$;

select app.offer('public.assistra_report(uuid,timestamp with time zone,timestamp with time zone,text)', 'authenticated');

create or replace function public.assistra_settle_run(p_run_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_runs;
  v_hint text;
begin
  select * into v from public.assistra_runs where id = p_run_id and status = 'active' for update;
  if v.id is null then return; end if;
  perform app.follow_rule(v.chain_id, v.round), set_config('app.actor', format('Rule “%s”', v.name), true);
  begin
    perform app.assistra_act(v.ticket_id, v.actions, null);
    update public.assistra_runs set status = 'completed' where id = v.id;
  exception
    when sqlstate 'PT429' then
      get stacked diagnostics v_hint = pg_exception_hint;
      if v_hint = 'tomorrow' and v.created_at > now() - interval '7 days' then
        update public.assistra_runs set error = sqlerrm where id = v.id;
        perform public.schedule_work('assistra-run', jsonb_build_object('run_id', v.id, 'lane', v.ticket_id), now() + interval '1 hour');
      else
        -- This address got several letters already: a machine may be answering.
        update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
      end if;
    when others then
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
      perform app.notify(t, 'failed', app.assistra_admins(v.workspace_id), jsonb_build_object(
        'notice', format('The rule “%s” stopped', v.name), 'message', sqlerrm, 'severity', 'warning'))
      from public.assistra_tickets t where id = v.ticket_id;
  end;
  perform app.follow_rule(), set_config('app.actor', '', true);
end $$;

select app.offer('public.assistra_settle_run(uuid)', 'service_role');

create or replace function app.assistra_complete_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_stands constant boolean := new.status not in ('new', 'open');
  v_is_over constant boolean := new.status in ('resolved', 'closed');
  v_policy public.assistra_sla_policies;
  v_pause interval;
begin
  if app.is_quiet() then return new; end if;
  new.updated_at := now();
  new.updated_by := auth.uid();
  if new.assignee_id is not null and (tg_op = 'INSERT' or new.assignee_id is distinct from old.assignee_id)
    and new.assignee_id <> all (app.assistra_agents(new.workspace_id))
  then
    raise exception 'Only people who may answer customers can have tickets.' using errcode = 'PT422';
  end if;

  if v_stands and new.paused_at is null then
    new.paused_at := now();
  elsif not v_stands and new.paused_at is not null then
    -- What was promised stands, whatever has been agreed on since.
    v_pause := now() - new.paused_at;
    new.paused_for := new.paused_for + v_pause;
    new.first_response_due := new.first_response_due + v_pause;
    new.resolution_due := new.resolution_due + v_pause;
    new.paused_at := null;
  end if;
  new.resolved_at := case when v_is_over then coalesce(new.resolved_at, now()) end;
  new.closed_at := case when new.status = 'closed' then coalesce(new.closed_at, now()) end;
  if v_is_over then new.waiting_since := null; end if;

  if tg_op = 'INSERT' or new.priority <> old.priority then
    select * into v_policy from public.assistra_sla_policies
    where workspace_id = new.workspace_id and priority = new.priority order by created_at, id limit 1;
    new.first_response_due := new.created_at + new.paused_for + v_policy.first_response_hours::float8 * interval '1 hour';
    new.resolution_due := new.created_at + new.paused_for + v_policy.resolution_hours::float8 * interval '1 hour';
  end if;

  if tg_op = 'INSERT' then return new; end if;
  if not v_is_over then
    new.survey_due_at := null;
    new.survey_email := null;
  elsif old.status not in ('resolved', 'closed') then
    -- An hour later, for somebody may open it again. Whoever answered could write an address of their own into the contact by then.
    select now() + interval '1 hour', c.email into new.survey_due_at, new.survey_email
    from public.assistra_settings s join public.assistra_contacts c on c.id = new.contact_id
    where s.workspace_id = new.workspace_id and s.has_surveys and c.email is not null
      -- Only machines wrote: nobody is there to ask.
      and (new.created_by is not null or exists (
        select from public.assistra_messages where ticket_id = new.id and sender_type = 'customer' and not is_automatic))
      and not exists (select from public.assistra_csat_surveys where ticket_id = new.id)
      and not exists (
        select from auth.users u where lower(u.email) = lower(c.email) and (u.id = auth.uid() or u.id = new.assignee_id or exists (
          select from public.assistra_messages where ticket_id = new.id and sender_type = 'agent' and sender_id = u.id)));
  end if;
  return new;
end $$;

create or replace function app.assistra_note_solution(p_ticket public.assistra_tickets, p_is_solved boolean) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_is_solved then
    update app.assistra_solutions set reopened_at = now() where ticket_id = p_ticket.id and reopened_at is null;
    return;
  end if;
  insert into app.assistra_solutions (ticket_id, solved_at, assignee_id, took)
  select p_ticket.id, now(), p_ticket.assignee_id, now() - p_ticket.created_at - coalesce(sum(reopened_at - solved_at), interval '0')
  from app.assistra_solutions where ticket_id = p_ticket.id
  on conflict (ticket_id, solved_at) do update set reopened_at = null, assignee_id = excluded.assignee_id;
end $$;

create or replace function app.assistra_follow_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.paused_at is null then
    perform app.wake_work('assistra-pass', least(
      case when new.first_response_at is null and new.first_response_missed_at is null then new.first_response_due end,
      case when new.resolution_missed_at is null then new.resolution_due end));
  end if;
  perform app.wake_work('assistra-pass', coalesce(new.survey_due_at, case when new.status = 'resolved' then new.resolved_at + interval '30 days' end));
  if tg_op = 'INSERT' or app.is_quiet() then return null; end if;

  if new.status <> old.status then
    if (new.resolved_at is null) <> (old.resolved_at is null) then
      perform app.assistra_note_solution(new, new.resolved_at is not null);
    end if;
    update public.assistra_outside_links set expires_at = new.closed_at + interval '1 month'
    where ticket_id = new.id and kind = 'ticket';
    perform app.happened(new, case
      when new.status = 'resolved' then 'resolved'
      when old.status in ('resolved', 'closed') and new.status in ('new', 'open') then 'reopened'
      else 'status_change' end, app.assistra_watching(new), jsonb_build_object('from', old.status, 'to', new.status,
        'notice', format('Ticket #%s is %s', new.ticket_number, replace(new.status, '_', ' '))));
    perform app.assistra_start_rules(new, 'status_changed');
  end if;
  if new.priority <> old.priority then
    perform app.happened(new, 'priority_change', '{}', jsonb_build_object('from', old.priority, 'to', new.priority));
    perform app.assistra_start_rules(new, 'priority_changed');
  end if;
  if new.contact_id is distinct from old.contact_id then perform app.assistra_end_links(array[new.id]); end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.happened(new, 'assignment', array[new.assignee_id], jsonb_build_object(
      'from', case when old.assignee_id is not null then app.person_label(old.assignee_id) end,
      'to', case when new.assignee_id is null then 'nobody' else app.person_label(new.assignee_id) end,
      'notice', format('Ticket #%s is yours now', new.ticket_number)));
    perform app.assistra_start_rules(new, 'assigned');
  end if;
  if new.tags <> old.tags then
    perform app.happened(new, 'tag_added', '{}', jsonb_build_object('to', tag)) from unnest(new.tags) tag where tag <> all (old.tags);
    perform app.happened(new, 'tag_removed', '{}', jsonb_build_object('from', tag)) from unnest(old.tags) tag where tag <> all (new.tags);
  end if;
  return null;
end $$;

create or replace function public.count_letter(
  p_to text, p_sender uuid, p_workspace_id uuid default null, p_about text default null, p_per_day int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_address constant text := lower(trim(p_to));
  v_age constant interval := now() - (select created_at from public.workspaces where id = p_workspace_id);
  v_writer text;
  v_per_day int;
  v_is_member constant boolean := exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_address);
  v record;
  v_count int;
begin
  select writer, per_day into v_writer, v_per_day from app.reach_of(p_workspace_id);
  delete from app.letters where since < now() - interval '1 hour';
  for v in
    select * from (values
      ('by ' || p_sender, case when p_about is null then 100 end, 'You have sent very many letters.'),
      ('to ' || v_address, case when p_about is null then 5 end, 'This address got several letters already.'),
      (p_about || ' to ' || v_address, 5, 'This was sent to this address several times already.'),
      (case when v_is_member then p_workspace_id::text else v_writer end || ' to ' || v_address, case when v_is_member then 200 when v_age < interval '3 days' then 10 else 60 end,
        'This address got very many letters already.')
    ) as t (key, most, reason) where key is not null and most is not null
  loop
    insert into app.letters as l (key) values (v.key)
    on conflict (key) do update set count = l.count + (l.last_at < now())::int, last_at = now()
    returning count into v_count;
    if v_count > v.most then
      raise exception '% Try again in an hour.', v.reason
        using errcode = 'PT429', detail = case when v.key like 'by %' then 'sender_busy' else 'throttled' end;
    end if;
  end loop;

  if v_age is null or v_is_member then return; end if;
  -- Those who may be many take no room from the others: they wrote first, or anybody can have them written to.
  v_writer := v_writer || coalesce(' up to ' || p_per_day, '');
  delete from app.people_reached where day < current_date;
  insert into app.people_reached (writer, day, address) values (v_writer, current_date, v_address) on conflict do nothing;
  if not found then return; end if;
  select count(*) into v_count from app.people_reached where writer = v_writer and day = current_date;
  if v_count > coalesce(p_per_day, v_per_day) then
    raise exception 'Your workspace has written to very many people today. The others can be written to tomorrow.'
      using errcode = 'PT429', detail = 'throttled', hint = 'tomorrow';
  end if;
end $$;

select app.offer('public.count_letter(text,uuid,uuid,text,int)', 'service_role');

create or replace function app.log_organization(
  p_organization_id uuid, p_type text, p_target_id uuid default null, p_metadata jsonb default '{}', p_actor_id uuid default auth.uid()
) returns void language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.organization_activity (organization_id, activity_type, actor_id, target_id, metadata)
  select id, p_type, p_actor_id, p_target_id, p_metadata from public.organizations
  where id = p_organization_id and (p_target_id is null or exists (select from auth.users where id = p_target_id))
  returning id into v_id;
  -- People hear by mail what others have done with their place.
  if v_id is not null and p_target_id <> auth.uid() and not app.is_quiet()
    and p_type in ('role_changed', 'member_removed', 'team_member_added', 'team_member_removed')
  then
    perform public.schedule_work('organization-event', jsonb_build_object('activityId', v_id));
  end if;
end $$;

create or replace function app.follow_organization_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' then
    perform app.log_organization(new.organization_id, 'role_changed', new.user_id, jsonb_build_object('old_role', old.role, 'new_role', new.role));
  elsif tg_op = 'DELETE' then
    perform app.log_organization(old.organization_id, 'member_removed', old.user_id);
  -- The first admin came with the organisation.
  elsif exists (select from public.organization_roles where organization_id = new.organization_id and id <> new.id) then
    -- Whoever accepts an invitation was added by who had sent it.
    perform app.log_organization(new.organization_id, 'member_added', new.user_id, jsonb_build_object('role', new.role),
      case when new.user_id = auth.uid() then (
        select i.invited_by from public.organization_invitations i join auth.users u on lower(u.email) = i.email
        where i.organization_id = new.organization_id and u.id = new.user_id and i.status = 'accepted' order by i.created_at desc limit 1)
      else auth.uid() end);
  end if;
  return null;
end $$;

create or replace function app.measured_progress(p_start numeric, p_now numeric, p_target numeric) returns int
language sql immutable set search_path = '' as $$
  select case when p_start = p_target then 100 * (p_now >= p_target)::int
    when (p_now - p_start) / (p_target - p_start) >= 1 then 100
    else least(99, greatest(0, floor((p_now - p_start) / (p_target - p_start) * 100 + 0.5))) end::int
$$;

create or replace function app.complete_goal() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_parent public.organization_goals;
  v_manages boolean;
begin
  if new.parent_goal_id is not null then
    select * into v_parent from public.organization_goals where id = new.parent_goal_id;
    if v_parent.organization_id is distinct from new.organization_id or v_parent.goal_type <> 'objective' or v_parent.id = new.id then
      raise exception 'A key result belongs to an objective of its organization.' using errcode = '23514';
    end if;
    if tg_op = 'UPDATE' and old.parent_goal_id is null and exists (select from public.organization_goals where parent_goal_id = new.id) then
      raise exception 'An objective with key results can''t become one itself.' using errcode = '23514';
    end if;
    new.goal_type := 'key_result';
    -- Deeper down, the objective or the end of its cycle says so, and isn't written yet.
    if pg_trigger_depth() = 1 then new.cycle_id := v_parent.cycle_id; end if;
    if new.target_value is not null and new.current_value is not null then
      new.start_value := coalesce(new.start_value, 0);
      new.progress := app.measured_progress(new.start_value, new.current_value, new.target_value);
    end if;
  else
    new.goal_type := 'objective';
    -- How far an objective is, its key results say.
    if tg_op = 'UPDATE' and pg_trigger_depth() = 1 and exists (select from public.organization_goals where parent_goal_id = new.id) then
      new.progress := old.progress;
    end if;
  end if;
  if new.progress > 0 and new.status = 'not_started' and (tg_op = 'INSERT' or old.progress = 0) then new.status := 'in_progress'; end if;
  if auth.uid() is null or pg_trigger_depth() > 1 then return new; end if;
  -- These tell of its latest check-in, and nobody else does.
  new.last_checkin_at := case when tg_op = 'UPDATE' then old.last_checkin_at end;
  new.confidence := case when tg_op = 'UPDATE' then old.confidence end;

  v_manages := new.organization_id = any (app.my_organizations('org_admin'));
  if tg_op = 'UPDATE' and not v_manages and not coalesce(old.team_id = any (app.my_led_teams()), false)
    and (new.team_id, new.parent_goal_id, new.owner_id, new.cycle_id) is distinct from (old.team_id, old.parent_goal_id, old.owner_id, old.cycle_id)
  then
    raise exception 'Whom a goal belongs to is for its team''s lead or an admin to say.' using errcode = '42501';
  end if;
  if tg_op = 'UPDATE' and new.team_id is distinct from old.team_id and not v_manages and not coalesce(new.team_id = any (app.my_led_teams()), false) then
    raise exception 'You can give a goal only to a team that you lead.' using errcode = '42501';
  end if;
  -- A key result moves its objective, so that must be one's own to change, too.
  if new.parent_goal_id is not null and (tg_op = 'INSERT' or new.parent_goal_id is distinct from old.parent_goal_id)
    and not v_manages and not coalesce(v_parent.team_id = any (app.my_led_teams()), false)
  then
    raise exception 'This objective belongs to another team.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.follow_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.organization_goals g set last_checkin_at = new.created_at, confidence = new.confidence,
    current_value = coalesce(new.current_value, g.current_value),
    progress = case when exists (select from public.organization_goals k where k.parent_goal_id = g.id) then g.progress else new.progress_snapshot end
  where g.id = new.goal_id;
  return null;
end $$;

create or replace function app.forget_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_last public.organization_goal_checkins;
begin
  select * into v_last from public.organization_goal_checkins where goal_id = old.goal_id order by created_at desc, id limit 1;
  update public.organization_goals g set last_checkin_at = v_last.created_at, confidence = v_last.confidence,
    -- What was entered by hand since then stays, and so does the average of key results.
    progress = case when g.progress = old.progress_snapshot
      and not exists (select from public.organization_goals k where k.parent_goal_id = g.id)
      then coalesce(v_last.progress_snapshot, g.progress) else g.progress end,
    current_value = case when g.current_value = old.current_value
      then coalesce(v_last.current_value, old.former_value) else g.current_value end
  where g.id = old.goal_id and g.last_checkin_at = old.created_at;
  return null;
end $$;

create or replace function app.complete_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.organization_goals;
begin
  select * into v from public.organization_goals where id = new.goal_id;
  new.organization_id := v.organization_id;
  new.user_id := coalesce(auth.uid(), new.user_id);
  new.created_at := now();
  new.former_value := v.current_value;
  if v.parent_goal_id is null or v.target_value is null then new.current_value := null; end if;
  new.progress_snapshot := case
    when new.current_value is not null then app.measured_progress(coalesce(v.start_value, 0), new.current_value, v.target_value)
    -- The progress of an objective with key results is theirs, and that of a measured one its figure's.
    when v.start_value is not null and v.current_value is not null and v.target_value is not null
      or exists (select from public.organization_goals where parent_goal_id = v.id) then v.progress
    else new.progress_snapshot end;
  return new;
end $$;

create or replace function public.organizations_here(p_workspace_id uuid) returns table (name text, inviters text[])
language sql stable security definer set search_path = '' as $$
  select o.name, array(
    select app.person_label(user_id) from public.organization_roles
    where organization_id = o.id and role = 'org_admin' order by created_at, id limit 3)
  from public.organizations o where o.workspace_id = p_workspace_id and p_workspace_id = any (app.my_workspaces()) order by o.created_at, o.id limit 10
$$;

select app.offer('public.organizations_here(uuid)', 'authenticated');

create or replace function public.return_organization_roles(p_organization_id uuid, p_given text, p_former jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_org_admin(p_organization_id);
  perform set_config('app.is_quiet', 'on', true);
  update public.organization_roles r set role = former.value from jsonb_each_text(p_former) former
  where r.organization_id = p_organization_id and r.user_id = app.as_id(former.key) and r.role = p_given;
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.return_organization_roles(uuid,text,jsonb)', 'authenticated');

create or replace function public.wardel_people(
  p_search text default '', p_role text default null, p_from int default 0, p_size int default 100
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare v_sought constant text := app.search_form(trim(p_search));
begin
  perform app.require_super_admin();
  return (
    with found as (
      select p.user_id, p.display_name, p.username, p.email, p.avatar_url, p.created_at, r.role
      from public.profiles p left join public.user_roles r on r.user_id = p.user_id and r.role = 'super_admin'
      where position(v_sought in app.search_form(concat_ws(E'\n', p.display_name, p.username, p.email))) > 0
        and (p_role is null or coalesce(r.role, 'user') = p_role)
    )
    select jsonb_build_object('total', (select count(*) from found), 'people', coalesce(jsonb_agg(to_jsonb(f)), '[]'))
    from (select * from found order by created_at desc, user_id offset p_from limit least(p_size, 5000)) f
  );
end $$;

select app.offer('public.wardel_people(text,text,int,int)', 'authenticated');

create or replace function public.save_app_setting(p_key text, p_proposal jsonb, p_change jsonb, p_opened jsonb default null) returns void
language plpgsql set search_path = '' as $$
declare
  v_stored constant jsonb := (select value from public.app_settings where key = p_key for update);
  v_theirs text;
begin
  select string_agg(format('%s: %s', name, left(v_stored ->> name, 200)), E'\n') into v_theirs from jsonb_object_keys(p_change) name
  where jsonb_typeof(v_stored) = 'object' and v_stored ? name and p_opened ? name
    and v_stored -> name not in (p_opened -> name, p_change -> name);
  if v_theirs is not null then raise exception '%', v_theirs using errcode = 'PT409'; end if;
  insert into public.app_settings as s (key, value) values (p_key, p_proposal || p_change)
  on conflict (key) do update set updated_at = now(), updated_by = auth.uid(),
    -- A file that was restored may hold anything; what can't take the change makes room for the proposal.
    value = case when jsonb_typeof(s.value) = 'object' then s.value else p_proposal end || p_change;
end $$;

select app.offer('public.save_app_setting(text,jsonb,jsonb,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
