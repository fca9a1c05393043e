-- Links by which visitors answer in somebody's name.
select app.hide_columns('public.dealwright_deal_shares', 'token', 'share_token');

-- To whom the survey goes: their address of the moment when the ticket was solved.
alter table public.assistra_tickets add column survey_email text;

-- Who wrote in a campaign.
alter table public.heraldo_campaigns add column writers uuid[] not null default '{}';
update public.heraldo_campaigns c set writers = array(
  select c.created_by where c.created_by is not null
  union select changed_by from public.heraldo_campaign_versions where campaign_id = c.id and changed_by is not null);

-- A rule that can't be asked would never act, and say so nowhere.
alter table public.rules add constraint few_conditions check (length(filter::text) <= 20000) not valid;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.open_outside(regclass,text);

drop function app.assistra_write(assistra_tickets,text,text,text,boolean,text);

drop function assistra_run_macro(uuid,uuid[],uuid);

drop function app.refuse_keys(text);

create or replace function app.assistra_write(
  p_ticket public.assistra_tickets, p_about text, p_text text, p_from_name text, p_is_automatic boolean, p_link text default null, p_to text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := coalesce(p_to, (select email from public.assistra_contacts where id = p_ticket.contact_id));
  v_mailbox constant text := (select address from public.assistra_mailboxes where workspace_id = p_ticket.workspace_id);
  v_link text := p_link;
  v_html text;
  v_plain text;
  v_fields jsonb;
begin
  if v_to is null then return null; end if;
  -- Whoever wrote to us first may be answered, however many they are: they, and not whom the ticket names since.
  perform public.count_letter(v_to, auth.uid(), p_ticket.workspace_id, p_about, case when exists (
    select from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null and lower(sender_email) = lower(v_to)) then 100000 end);

  if v_mailbox is null and v_link is null then
    v_link := app.assistra_link(p_ticket, 'ticket');
    p_text := p_text || E'\n\nTo answer, open:';
  end if;
  -- Many programs make no link of an address by themselves. What rules send repeats the words of strangers.
  select string_agg(case when part[1] is not null then '<br>' when part[3] !~ '\S' then part[3]
      when part[2] is null or p_is_automatic then format('{{l%s}}', n) else format('<a href="{{l%1$s}}">{{l%1$s}}</a>', n) end, '' order by n),
    string_agg(case when part[1] is not null then E'\n' when part[3] !~ '\S' then part[3] else format('{{l%s}}', n) end, '' order by n),
    jsonb_object_agg('l' || n, coalesce(part[2], part[3], ''))
  into v_html, v_plain, v_fields
  from regexp_matches(p_text, '(\r?\n)|(https?://[^\s<>"]*[^\s<>".,;:!?)\]])|((?:(?!https?://[^\s<>"]*[^\s<>".,;:!?)\]])[^\r\n])+)', 'g')
    with ordinality p (part, n);
  if v_link is not null then
    v_html := v_html || format('<br><a href="{{suite_url}}/support/%1$s">{{suite_url}}/support/%1$s</a>', v_link);
    v_plain := v_plain || E'\n{{suite_url}}/support/' || v_link;
  end if;
  return app.send_letter('assistra', p_ticket.workspace_id, v_to, jsonb_build_object(
    'from_name', p_from_name, 'from_email', v_mailbox, 'is_automatic', p_is_automatic,
    'subject', '{{subject}}',
    'html', '<body><div dir="auto" style="font-family:Arial,sans-serif;font-size:14px;line-height:21px">' || v_html || '</div></body>',
    'plain', v_plain,
    'fields', v_fields || jsonb_build_object('subject', format('Re: %s [#%s]', regexp_replace(p_ticket.subject, '^(re:\s*)+', '', 'i'), p_ticket.ticket_number))
  ), (select mail_id from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null order by created_at desc limit 1));
end $$;

create or replace function public.assistra_run_macro(p_macro_id uuid, p_ticket_ids uuid[], p_press uuid, p_shown jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_macros;
begin
  select * into v from public.assistra_macros where id = p_macro_id and (is_shared or created_by = auth.uid());
  perform app.assistra_require(v.workspace_id, 'editor');
  if cardinality(p_ticket_ids) > 1000 then
    raise exception 'Choose at most 1,000 tickets at once.' using errcode = 'PT422';
  end if;
  if app.begin_change(p_press, auth.uid()) is not null then return; end if;
  if v.actions is distinct from p_shown then
    raise exception 'Somebody has changed this macro. Look at it again before you use it.' using errcode = 'PT409';
  end if;
  perform app.assistra_act(id, v.actions, auth.uid()) from public.assistra_tickets where id = any (p_ticket_ids) and workspace_id = v.workspace_id order by id;
  update public.assistra_macros set use_count = use_count + 1 where id = v.id;
  perform app.end_change(p_press, '{}');
end $$;

select app.offer('public.assistra_run_macro(uuid,uuid[],uuid,jsonb)', 'authenticated');

create or replace function public.assistra_pass() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_ticket public.assistra_tickets;
  v_letter uuid;
begin
  for v in
    with missed as (
      select id, coalesce(first_response_at is null and first_response_missed_at is null and first_response_due <= now(), false) as is_first
      from public.assistra_tickets
      where paused_at is null and (
        first_response_at is null and first_response_missed_at is null and first_response_due <= now()
        or resolution_missed_at is null and resolution_due <= now())
      order by id limit 300 for update skip locked
    )
    update public.assistra_tickets t set
      first_response_missed_at = case when is_first then now() else first_response_missed_at end,
      resolution_missed_at = case when resolution_missed_at is null and resolution_due <= now() then now() else resolution_missed_at end
    from missed where t.id = missed.id returning t.id, is_first
  loop
    select * into v_ticket from public.assistra_tickets where id = v.id;
    perform app.happened(v_ticket, case when v.is_first then 'first_response_missed' else 'resolution_missed' end, app.assistra_responsible(v_ticket),
      jsonb_build_object('notice', format('#%s waits too long', v_ticket.ticket_number), 'severity', 'warning'));
    perform app.assistra_start_rules(v_ticket, 'deadline_missed');
  end loop;

  for v in
    select * from public.assistra_scheduled_messages where status = 'pending' and coalesce(retry_at, scheduled_for) <= now()
    order by coalesce(retry_at, scheduled_for) limit 300 for update skip locked
  loop
    begin
      if v.sender_id is null or v.sender_id <> all (app.assistra_agents(v.workspace_id)) then
        raise exception 'Whoever wrote this may not answer customers any more.' using errcode = '42501';
      end if;
      insert into public.assistra_messages (workspace_id, ticket_id, body, sender_id, sender_name, sender_email, is_internal)
      values (v.workspace_id, v.ticket_id, v.body, v.sender_id, v.sender_name, v.sender_email, v.is_internal);
      update public.assistra_scheduled_messages set status = 'sent', error = null where id = v.id;
    exception
      when sqlstate 'PT429' then
        update public.assistra_scheduled_messages set retry_at = now() + interval '1 hour', error = sqlerrm where id = v.id;
      when others then
        update public.assistra_scheduled_messages set status = 'failed', error = sqlerrm where id = v.id;
        select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
        perform app.notify(v_ticket, 'failed', app.assistra_responsible(v_ticket) || v.sender_id, jsonb_build_object(
          'notice', format('A scheduled answer in #%s was not sent', v_ticket.ticket_number), 'message', sqlerrm, 'severity', 'warning'));
    end;
  end loop;

  -- What was solved a month ago is over: it leaves everybody's list. An answer opens it again.
  update public.assistra_tickets set status = 'closed' where id in (
    select id from public.assistra_tickets where status = 'resolved' and resolved_at <= now() - interval '30 days'
    order by resolved_at limit 300 for update skip locked);

  for v_ticket in select * from public.assistra_tickets where survey_due_at <= now() order by survey_due_at limit 100 for update skip locked loop
    begin
      v_letter := app.assistra_write(v_ticket, 'survey ' || v_ticket.id,
        format(E'How content are you with our help on “%s”?\n\nOne press is enough:', v_ticket.subject),
        (select name from public.workspaces where id = v_ticket.workspace_id), true, app.assistra_link(v_ticket, 'survey'), v_ticket.survey_email);
      insert into public.assistra_csat_surveys (workspace_id, ticket_id, contact_name, letter_id)
      select v_ticket.workspace_id, v_ticket.id, (select name from public.assistra_contacts where id = v_ticket.contact_id), v_letter
      where v_letter is not null on conflict (ticket_id) do nothing;
      update public.assistra_tickets set survey_due_at = null, survey_email = null where id = v_ticket.id;
    exception when others then
      -- Nobody waits for a survey.
      update public.assistra_tickets set survey_due_at = case when sqlstate = 'PT429' then now() + interval '1 hour' end where id = v_ticket.id;
    end;
  end loop;

  for v in
    select w.id, w.news, w.ticket_id, u.email, m.user_id is not null as is_member
    from public.assistra_ticket_watchers w join auth.users u on u.id = w.user_id
    left join public.workspace_members m on m.user_id = w.user_id and m.workspace_id = w.workspace_id and m.role <> 'guest'
    where mail_due_at <= now() order by mail_due_at limit 100 for update of w skip locked
  loop
    begin
      select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
      if v.is_member then
        -- What was written stays here: a mail could be passed on.
        perform app.send_letter('assistra', v_ticket.workspace_id, v.email, jsonb_build_object(
          'is_automatic', true, 'subject', '{{subject}}',
          'fields', jsonb_build_object('subject', format('#%s %s', v_ticket.ticket_number, v_ticket.subject)),
          'html', format('<body><p>There is news in ticket #%s, which you watch (%s).</p><p><a href="{{suite_url}}/assistra/tickets/%s">Open the ticket</a></p></body>',
            v_ticket.ticket_number, v.news, v.ticket_id)));
      end if;
      update public.assistra_ticket_watchers set news = 0, mail_due_at = null where id = v.id;
    exception when others then
      update public.assistra_ticket_watchers set mail_due_at = now() + interval '1 hour' where id = v.id;
    end;
  end loop;

  perform app.wake_work('assistra-pass', (
    select case when min(at) is not null then greatest(min(at), now() + interval '10 seconds') end from (
      select min(first_response_due) as at from public.assistra_tickets
      where first_response_at is null and first_response_missed_at is null and paused_at is null
      union all select min(resolution_due) from public.assistra_tickets where resolution_missed_at is null and paused_at is null
      union all select min(coalesce(retry_at, scheduled_for)) from public.assistra_scheduled_messages where status = 'pending'
      union all select min(resolved_at) + interval '30 days' from public.assistra_tickets where status = 'resolved'
      union all select min(survey_due_at) from public.assistra_tickets where survey_due_at is not null
      union all select min(mail_due_at) from public.assistra_ticket_watchers where mail_due_at is not null) next));
end $$;

select app.offer('public.assistra_pass()', 'service_role');

create or replace function app.assistra_complete_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_stands constant boolean := new.status not in ('new', 'open');
  v_is_over constant boolean := new.status in ('resolved', 'closed');
  v_policy public.assistra_sla_policies;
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
    new.paused_for := new.paused_for + (now() - new.paused_at);
    new.paused_at := null;
  end if;
  new.resolved_at := case when v_is_over then coalesce(new.resolved_at, now()) end;
  new.closed_at := case when new.status = 'closed' then coalesce(new.closed_at, now()) end;
  if v_is_over then new.waiting_since := null; end if;

  if tg_op = 'INSERT' or new.priority <> old.priority or new.paused_for <> old.paused_for then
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

create or replace function app.refuse_keys(p_keys text, p_column text) returns text language sql immutable set search_path = '' as $$
  select format('select app.refuse_former() from %s join app.former_ids f on f.key = r.key and f.records = $1
    where f.place is null or f.place is distinct from r.place and (%L = ''id'' or app.home_of($1, f.place) is distinct from app.home_of($1, r.place)) limit 1',
    p_keys, p_column)
$$;

create or replace function app.home_of(p_records regclass, p_place uuid) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare
  v_parent constant regclass := (
    select k.confrelid from pg_constraint k join pg_attribute a on a.attrelid = k.conrelid and k.conkey = array[a.attnum]
    where k.conrelid = p_records and k.contype = 'f' and quote_ident(a.attname) = app.place_sql(p_records) limit 1);
  v_home uuid;
begin
  if app.place_sql(v_parent) is null then return p_place; end if;
  execute format('select %s from %s where id = $1', app.place_sql(v_parent), v_parent) into v_home using p_place;
  return coalesce(v_home, (select place from app.former_ids where key = p_place and records = v_parent), p_place);
end $$;

create or replace function app.refuse_former_rows() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Quicker than what follows, and almost always the end of it.
  if tg_argv[0] = 'id' then
    if not exists (select from new_rows n join app.former_ids f on f.key = n.id and f.records = tg_relid) then return null; end if;
  end if;
  execute app.refuse_keys(app.former_keys('new_rows', tg_argv[0], tg_argv[1]), tg_argv[0]) using tg_relid;
  return null;
end $$;

create or replace function app.leave_former() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_keys constant text := app.former_keys(format('jsonb_populate_record(null::%s, $2)', tg_relid::regclass), tg_argv[0], tg_argv[1]);
begin
  execute app.refuse_keys(v_keys, tg_argv[0]) using tg_relid, to_jsonb(new);
  execute app.note_keys(v_keys) using tg_relid, to_jsonb(old);
  return null;
end $$;

create or replace function app.open_outside(p_table regclass, p_kind text, p_only_shows boolean default false) returns void
language plpgsql set search_path = '' as $$
begin
  if not p_only_shows then
    perform app.hide_columns(p_table, variadic array(
      select attname::text from pg_attribute where attrelid = p_table and attnum > 0 and not attisdropped and attname like '%token'));
  end if;
  insert into app.outside_links (kind, link_table) values (p_kind, p_table::text);
  execute format('create unique index on %s (app.token_digest(token))', p_table);
  execute format('create trigger end_outside_visits after update or delete on %s
    for each row execute function app.end_outside_visits()', p_table);
end $$;

create or replace function public.own_outside_link(p_kind text, p_id uuid) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_token text;
begin
  execute format('select token from %s where id = $1 and created_by = auth.uid()', (select link_table from app.outside_links where kind = p_kind))
  into v_token using p_id;
  if v_token is null then raise exception 'Only whoever made this link can copy it.' using errcode = '42501'; end if;
  return v_token;
end $$;

select app.offer('public.own_outside_link(text,uuid)', 'authenticated');

create or replace function app.protect_personal(p_table regclass, p_owner text default 'user_id', p_least text default 'viewer') returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy own on %s to authenticated
    using (%I = (select auth.uid())) with check (%I = (select auth.uid()))', p_table, p_owner, p_owner);
  if exists (select from pg_attribute where attrelid = p_table and attname = 'workspace_id' and not attisdropped) then
    perform app.keep_to_members(p_table, p_least);
    perform app.keep_in_workspace(p_table);
  end if;
end $$;

create or replace function app.webhooks_by(p_workspace_id uuid, p_user_id uuid) returns text[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v_table text;
  v_names text[] := '{}';
begin
  for v_table in select webhook_table from app.webhook_tables order by app loop
    execute format('select $3 || array(
      select coalesce(nullif(w ->> ''name'', ''''), nullif(w ->> ''description'', ''''), substring(w ->> ''url'' from ''//([^/]+)''))
      from (select to_jsonb(t) as w from %1$s t where created_by = $2 and url is not null and app.home_of(%1$L, %2$s) = $1) t order by 1)',
      v_table, app.place_sql(v_table)) into v_names using p_workspace_id, p_user_id, v_names;
  end loop;
  return v_names;
end $$;

create or replace function public.before_removal(p_workspace_id uuid, p_user_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'stays_guest', app.leaves_as_guest(p_workspace_id, p_user_id),
    'webhooks', app.webhooks_by(p_workspace_id, p_user_id),
    'is_super_admin', s.is_one,
    'ends_role', s.is_one and public.is_super_admin(),
    'others', case when s.is_one then array(
      select app.person_label(user_id) from public.user_roles
      where role = 'super_admin' and user_id <> p_user_id order by created_at, user_id limit 3) else '{}' end)
  from (select exists (select from public.user_roles where user_id = p_user_id and role = 'super_admin') as is_one) s
  where p_workspace_id = any (app.my_workspaces('admin'))
    and exists (select from public.workspace_members where workspace_id = p_workspace_id and user_id = p_user_id)
$$;

select app.offer('public.before_removal(uuid,uuid)', 'authenticated');

create or replace function app.tell_membership() returns trigger language plpgsql set search_path = '' as $$
begin
  perform pg_notify('membership', old.user_id::text);
  return null;
end $$;

create or replace function public.dealwright_let_visitor(p_digest text, p_visitor text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_id constant uuid := (select id from public.dealwright_api_keys where key_hash = p_digest and permissions ? 'form');
begin
  if v_id is null then return true; end if;
  delete from public.outside_tries where link_id = v_id and purpose like 'visitor %' and last_at < now() - interval '1 day';
  return public.count_outside_try(v_id, 'visitor ' || p_visitor, 20);
end $$;

select app.offer('public.dealwright_let_visitor(text,text)', 'service_role');

create or replace function app.heraldo_note_writer() returns trigger language plpgsql set search_path = '' as $$
begin
  new.writers := case tg_op when 'UPDATE' then old.writers else '{}' end;
  if auth.uid() <> all (new.writers) and (tg_op = 'INSERT'
    or (new.subject, new.preheader, new.content, new.ab_config) is distinct from (old.subject, old.preheader, old.content, old.ab_config)) then
    new.writers := new.writers || auth.uid();
  end if;
  return new;
end $$;

create or replace function app.heraldo_has_sent(p_path text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.heraldo_campaigns where workspace_id::text = split_part(p_path, '/', 1) and strpos(content::text, p_path) > 0
      and (sent_at is not null or is_automatic or status in ('sending', 'paused')))
$$;

create or replace function public.heraldo_ask_for_review(
  p_campaign_id uuid, p_reviewer_email text default null, p_priority text default 'normal', p_notes text default null, p_checklist jsonb default '[]'
) returns public.heraldo_approvals language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_review public.heraldo_approvals;
  v_reviewer uuid;
  v_digest text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) and status = 'draft';
  if not found then raise exception 'Only a draft can be reviewed, and an editor asks for it.' using errcode = '42501'; end if;
  if p_reviewer_email is not null then
    select m.user_id into v_reviewer from public.workspace_members m join public.profiles p on p.user_id = m.user_id
    where m.workspace_id = v_campaign.workspace_id and lower(p.email) = lower(trim(p_reviewer_email))
      and app.role_rank(m.role) >= app.role_rank('editor') and m.user_id <> auth.uid();
    if not found then raise exception 'The reviewer must be another editor of this workspace.' using errcode = 'PT409'; end if;
    if v_reviewer = any (v_campaign.writers) then
      raise exception '% wrote in this campaign, too. Ask somebody else.', app.person_label(v_reviewer) using errcode = 'PT409';
    end if;
  end if;
  v_digest := app.heraldo_reviewed_digest(v_campaign);
  -- Nobody needs to answer for an older text any more.
  delete from public.heraldo_approvals where campaign_id = p_campaign_id and status in ('pending', 'in_review') and asked_digest <> v_digest;
  update public.heraldo_campaigns set needs_approval = true where id = p_campaign_id;
  insert into public.heraldo_approvals (workspace_id, campaign_id, campaign_name, requested_by, requester_id, reviewer_id, reviewer_email, priority, submission_notes, checklist, asked_digest)
  values (v_campaign.workspace_id, p_campaign_id, v_campaign.name,
    coalesce((select display_name from public.profiles where user_id = auth.uid()), ''), auth.uid(), v_reviewer, lower(trim(p_reviewer_email)),
    p_priority, nullif(trim(p_notes), ''), app.list(p_checklist), v_digest)
  returning * into v_review;
  perform app.heraldo_tell(p_campaign_id, v_reviewer, 'review', 'Please review', v_review.submission_notes);
  return v_review;
end $$;

select app.offer('public.heraldo_ask_for_review(uuid,text,text,text,jsonb)', 'authenticated');

create or replace function public.heraldo_review(
  p_id uuid, p_status text, p_comment text default null, p_checklist jsonb default null, p_seen timestamptz default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_review public.heraldo_approvals;
  v_campaign public.heraldo_campaigns;
  v_digest text;
begin
  select * into v_review from public.heraldo_approvals where id = p_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace review its campaigns.' using errcode = '42501'; end if;
  if p_status not in ('approved', 'changes_requested', 'in_review') then raise exception 'Invalid decision' using errcode = '22023'; end if;
  if v_review.requester_id = auth.uid() then
    raise exception 'Somebody else has to review what you asked for.' using errcode = '42501';
  elsif v_review.reviewer_id <> auth.uid() and exists (
    select from public.workspace_members where workspace_id = v_review.workspace_id and user_id = v_review.reviewer_id
      and app.role_rank(role) >= app.role_rank('editor'))
  then
    raise exception '% was asked to review this.', app.person_label(v_review.reviewer_id) using errcode = '42501';
  end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_review.campaign_id for update;
  if auth.uid() = any (v_campaign.writers) then
    raise exception 'You wrote in this campaign yourself. Somebody else has to review it.' using errcode = '42501';
  end if;
  if p_status = 'approved' then
    v_digest := app.heraldo_reviewed_digest(v_campaign);
    if date_trunc('milliseconds', v_campaign.updated_at) > p_seen then
      raise exception 'This campaign has changed since you opened it. Look at it again.' using errcode = 'PT409';
    elsif p_seen is null and v_digest <> v_review.asked_digest then
      raise exception 'This campaign has changed since the review was asked for. Open it, and decide beside it.' using errcode = 'PT409';
    end if;
  end if;
  update public.heraldo_approvals set status = p_status, reviewed_at = now(), reviewer_comment = nullif(trim(p_comment), ''),
    reviewer_id = auth.uid(), reviewer_email = (select email from public.profiles where user_id = auth.uid()),
    checklist = coalesce(app.list(p_checklist), checklist), approved_digest = v_digest
  where id = p_id;
  perform app.heraldo_tell(v_review.campaign_id, v_review.requester_id, 'review',
    case p_status when 'approved' then 'Approved' when 'changes_requested' then 'Changes requested' else 'In review' end, nullif(trim(p_comment), ''));
end $$;

select app.offer('public.heraldo_review(uuid,text,text,jsonb,timestamp with time zone)', 'authenticated');

create or replace function app.log_member() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id constant uuid := coalesce(new.workspace_id, old.workspace_id);
  v_workspace constant text := (select name from public.workspaces where id = v_workspace_id);
  v_person constant uuid := coalesce(new.user_id, old.user_id);
  v_email constant text := (select lower(email) from auth.users where id = v_person);
begin
  if auth.uid() is null or v_workspace is null or v_email is null or tg_op = 'INSERT' and new.role = 'owner' then return null; end if;
  perform app.log_admin(case tg_op when 'INSERT' then 'member_added' when 'DELETE' then 'member_removed' else 'member_role_changed' end,
    'user', v_person::text, jsonb_strip_nulls(jsonb_build_object('workspace', v_workspace, 'workspace_id', v_workspace_id, 'from', old.role, 'to', new.role,
      'invited_by', case tg_op when 'INSERT' then (select app.person_label(invited_by) from public.workspace_invitations
        where workspace_id = v_workspace_id and email = v_email and accepted_at is null and invited_by is not null limit 1) end)));
  return null;
end $$;

create or replace function app.loggable(p_name text, p_value jsonb) returns jsonb language sql immutable set search_path = '' as $$
  select case
    when p_value is null or p_value = 'null' then 'null'
    when p_name ~* '(secret|password|token|credentials?|_?key)$' then '"(hidden)"'
    when jsonb_typeof(p_value) = 'object' then (
      select jsonb_object_agg(key, app.loggable(key, value)) from jsonb_each(p_value) having length(p_value::text) <= 2000 or count(*) = 0)
    when length(p_value::text) <= 2000 then p_value
  end
$$;

create or replace function app.log_setting() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_key constant text := coalesce(new.key, old.key);
  v_old constant jsonb := case when jsonb_typeof(old.value) = 'object' then old.value else '{}' end;
  v_new constant jsonb := case when jsonb_typeof(new.value) = 'object' then new.value else '{}' end;
begin
  if auth.uid() is null or starts_with(v_key, 'emblaro_active_brand_logo:') or coalesce(current_setting('app.restoring', true), '') = 'yes' then
    return null;
  elsif v_key = 'disabled_plugins' then
    perform app.log_admin('app_toggled', 'app', id, jsonb_build_object('enabled', app.list(v_old -> 'ids') ? id))
    from (select jsonb_array_elements_text(app.list(v_old -> 'ids') || app.list(v_new -> 'ids')) as id) i
    group by id having (app.list(v_old -> 'ids') ? id) <> (app.list(v_new -> 'ids') ? id);
  else
    perform app.log_admin('setting_updated', 'setting', v_key, jsonb_build_object('changes', coalesce((
      select jsonb_object_agg(name, jsonb_build_object('from', app.loggable(name, v_old -> name), 'to', app.loggable(name, v_new -> name)))
      from jsonb_object_keys(v_old || v_new) name where v_old -> name is distinct from v_new -> name), '{}')));
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger note_writer before insert or update on public.heraldo_campaigns for each row execute function app.heraldo_note_writer();

create trigger log_member after insert or delete or update of role on public.workspace_members
  for each row execute function app.log_member();
create trigger tell_membership after delete or update of role on public.workspace_members
  for each row execute function app.tell_membership();

select app.keep_in_workspace(t) from unnest(
  '{public.crewden_notifications,public.dealwright_notification_prefs,public.heraldo_notification_preferences,public.sharewick_user_waterfall_prefs}'::regclass[]) t;

create policy "heraldo-assets stay with their readers" on storage.objects as restrictive for delete to authenticated
  using (bucket_id <> 'heraldo-assets' or not app.heraldo_has_sent(name));
create policy stay_with_readers on public.heraldo_assets as restrictive for delete to authenticated
  using (not app.heraldo_has_sent(storage_path));
