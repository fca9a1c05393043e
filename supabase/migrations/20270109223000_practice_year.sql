-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function juriva_invoices(uuid,uuid,text,integer);

create or replace function app.juriva_count_dates(p_workspace_id uuid) returns table (late int, due_soon int) language sql stable set search_path = '' as $$
  select count(*) filter (where due_at < now())::int,
    count(*) filter (where due_at >= now() and starts_on <= (select app.workspace_day(p_workspace_id)) + 7)::int
  from public.juriva_events e left join public.juriva_matters m on m.id = e.matter_id
  where e.workspace_id = p_workspace_id and e.done_at is null and e.due_at < now() + interval '10 days'
    and (m.status is distinct from 'closed' or e.created_at >= m.closed_on::timestamp at time zone e.zone)
$$;

create or replace function public.juriva_coming_dates(p_workspace_id uuid, p_limit int) returns setof public.juriva_events
language sql stable set search_path = '' as $$
  select e.* from public.juriva_events e left join public.juriva_matters m on m.id = e.matter_id
  where e.workspace_id = p_workspace_id and e.done_at is null and e.due_at >= now() - interval '7 days'
    and (m.status is distinct from 'closed' or e.created_at >= m.closed_on::timestamp at time zone e.zone)
  order by e.due_at, e.id limit least(p_limit, 100)
$$;

select app.offer('public.juriva_coming_dates(uuid,integer)', 'authenticated');

create or replace function public.juriva_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with today as materialized (
    select day, date_trunc('month', day)::date as month, (date_trunc('month', day) - interval '1 month')::date as last_month
    from (select app.workspace_day(p_workspace_id) as day) d
  ), counted as materialized (
    select status, practice_area, opened_on >= month as is_new, opened_on >= last_month and opened_on < month as was_new, count(*) as n
    from public.juriva_matters, today where workspace_id = p_workspace_id group by 1, 2, 3, 4
  ), late as materialized (
    select e.matter_id from public.juriva_events e join public.juriva_matters m on m.id = e.matter_id
    where e.workspace_id = p_workspace_id and e.done_at is null and e.due_at < now() and m.status <> 'closed' group by 1
  )
  select jsonb_build_object(
    'statuses', (select coalesce(jsonb_object_agg(status, n), '{}') from (select status, sum(n) as n from counted group by 1) s),
    'practices', (select coalesce(jsonb_object_agg(practice_area, n), '{}') from (select practice_area, sum(n) as n from counted where status <> 'closed' group by 1) s),
    'open', (select coalesce(sum(n) filter (where status <> 'closed'), 0) from counted),
    'opened', (select coalesce(sum(n) filter (where is_new), 0) from counted),
    'openedBefore', (select coalesce(sum(n) filter (where was_new), 0) from counted),
    'late', (select count(*) from late),
    'dueSoon', (select due_soon from app.juriva_count_dates(p_workspace_id)),
    'conflicts', (select count(*) from public.juriva_conflicts where workspace_id = p_workspace_id and resolved_at is null and waived_at is null),
    'byMonth', (select jsonb_agg(jsonb_build_object('month', to_char(m, 'YYYY-MM'), 'opened', coalesce(opened, 0), 'closed', coalesce(closed, 0)) order by m)
      from today cross join generate_series(month - interval '11 months', month, interval '1 month') m
      left join (select date_trunc('month', opened_on) as at, count(*) as opened from public.juriva_matters
        where workspace_id = p_workspace_id and opened_on >= (select month - interval '11 months' from today) group by 1) o on o.at = m
      left join (select date_trunc('month', closed_on) as at, count(*) as closed from public.juriva_matters
        where workspace_id = p_workspace_id and closed_on >= (select month - interval '11 months' from today) group by 1) c on c.at = m))
$$;

select app.offer('public.juriva_figures(uuid)', 'authenticated');

create or replace function public.juriva_waiting(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'late', (select late from app.juriva_count_dates(p_workspace_id)),
    'conflicts', (select count(*) from public.juriva_conflicts where workspace_id = p_workspace_id and resolved_at is null and waived_at is null),
    'unread', (select count(*) from public.juriva_threads t left join public.juriva_thread_marks k on k.thread_id = t.id and k.user_id = auth.uid()
      where t.workspace_id = p_workspace_id and t.last_by is distinct from auth.uid() and t.last_at > coalesce(k.read_at, '-infinity')
        and not coalesce(k.is_archived, false) and (t.channel <> 'internal' or auth.uid() = any (t.participants || t.created_by))))
$$;

select app.offer('public.juriva_waiting(uuid)', 'authenticated');

create or replace function public.juriva_books(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('company', c.id, 'currency', c.base_currency,
    'canBill', c.id = any (app.my_finance_companies('sales.edit')),
    -- With nobody there to approve them, hours can be billed at once.
    'isAlone', c.id = any (app.companies_of_one()),
    'rate', (select rate from public.ledgra_time_entries where user_id = auth.uid() and company_id = c.id and rate > 0
      order by date desc, created_at desc limit 1),
    'rates', (
      with lately as materialized (
        select distinct on (project_id) project_id, rate from public.ledgra_time_entries
        where user_id = auth.uid() and company_id = c.id and rate > 0 and date > current_date - 400 order by project_id, date desc, created_at desc
      ), agreed as materialized (
        select project_id, hourly_rate as rate from public.ledgra_project_members where user_id = auth.uid() and company_id = c.id and hourly_rate > 0
      )
      select coalesce(jsonb_object_agg(m.id, coalesce(a.rate, nullif(p.default_rate, 0), l.rate)), '{}')
      from public.juriva_matters m join public.ledgra_projects p on p.id = m.project_id and p.company_id = c.id
      left join agreed a on a.project_id = p.id left join lately l on l.project_id = p.id
      where m.workspace_id = p_workspace_id and (a.rate > 0 or p.default_rate > 0 or l.rate > 0)))
  from public.ledgra_companies c where c.id = (select app.juriva_books(p_workspace_id))
$$;

select app.offer('public.juriva_books(uuid)', 'authenticated');

create or replace function public.juriva_hours(p_workspace_id uuid, p_from date, p_to date) returns jsonb
language sql stable set search_path = '' set work_mem = '64MB' as $$
  -- Summed up and rounded as invoices do it, line by line, so that both say the same to the cent. That also spares
  -- a year's hundreds of thousands of billed entries a price each, before the few thousand matters are joined.
  with books as materialized (
    select id, app.booked_digits(base_currency) as digits from public.ledgra_companies where id = (select app.juriva_books(p_workspace_id))
  ), lines as materialized (
    select project_id, rate, is_billable, case when invoice_id is not null then coalesce(invoice_line_id, invoice_id) end as billed_by,
      count(*) as n, sum(hours) as hours, max(date) as latest,
      -- What is not billed yet gets a line each.
      sum(round(hours * rate, (select digits from books))) filter (where invoice_id is null) as itemised
    from public.ledgra_time_entries
    where company_id = (select app.juriva_books(p_workspace_id)) and date between p_from and p_to and timer_started_at is null group by 1, 2, 3, 4
  ), priced as materialized (
    select *, case when is_billable then coalesce(itemised, round(hours * rate, (select digits from books))) else 0 end as worth from lines
  ), sums as materialized (
    select project_id, sum(n) as n, sum(hours) as hours, max(latest) as latest, coalesce(sum(hours) filter (where is_billable), 0) as billable,
      sum(worth) as value, coalesce(sum(worth) filter (where billed_by is null), 0) as unbilled from priced group by 1
  ), worked as materialized (
    select s.*, m.id as matter_id, m.title from sums s join public.juriva_matters m on m.project_id = s.project_id where m.workspace_id = p_workspace_id
  ), matters as materialized (
    select * from worked order by latest desc, title, matter_id limit 60
  ), newest as materialized (
    -- Read in the order of their index until there are enough; a join would look up every entry of the year first.
    select id, project_id from public.ledgra_time_entries
    where company_id = (select app.juriva_books(p_workspace_id)) and date between p_from and p_to and timer_started_at is null
      and coalesce(project_id in (select project_id from worked), false)
    order by date desc, id limit 200
  )
  select jsonb_build_object(
    'count', coalesce(sum(n), 0), 'minutes', coalesce(sum(hours), 0) * 60, 'billable_minutes', coalesce(sum(billable), 0) * 60,
    'value', coalesce(sum(value), 0), 'unbilled', coalesce(sum(unbilled), 0),
    'entries', (select coalesce(jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.created_at desc, e.id), '[]')
      from newest join worked using (project_id) join public.ledgra_time_entries e using (id)),
    'matters', (select coalesce(jsonb_agg(jsonb_build_object('id', matter_id, 'title', title, 'count', n, 'minutes', hours * 60, 'value', value,
        'entries', (select jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.created_at desc, e.id) from (
          select * from public.ledgra_time_entries t where t.project_id = matters.project_id and t.date between p_from and p_to
            and t.timer_started_at is null order by t.date desc, t.created_at desc, t.id limit 5) e)) order by latest desc, title, matter_id), '[]')
      from matters))
  from worked
$$;

select app.offer('public.juriva_hours(uuid,date,date)', 'authenticated');

create or replace function public.juriva_invoices(p_workspace_id uuid, p_matter_id uuid default null, p_status text default null, p_limit int default 60)
returns table (id uuid, invoice_number text, client text, matter_id uuid, matter text, status text, total numeric, paid numeric, credited numeric, due_date date,
  currency text)
language sql stable set search_path = '' as $$
  with billed as materialized (
    select l.invoice_id, min(m.id::text)::uuid as matter_id from public.juriva_matters m join public.ledgra_invoice_lines l on l.project_id = m.project_id
    where m.workspace_id = p_workspace_id and (p_matter_id is null or m.id = p_matter_id) group by 1
  ), credits as materialized (
    select invoice_id, sum(amount) as amount from public.ledgra_credit_uses
    where credit_note_id is not null and invoice_id in (select invoice_id from billed) group by 1
  )
  select i.id, i.invoice_number, c.name, m.id, m.title, s.status, i.total, i.amount_paid - coalesce(n.amount, 0), coalesce(n.amount, 0), i.due_date, i.currency
  from billed b join public.ledgra_invoices i on i.id = b.invoice_id join public.juriva_matters m on m.id = b.matter_id
  left join public.ledgra_contacts c on c.id = i.contact_id left join credits n on n.invoice_id = i.id
  cross join lateral (select case when i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and i.due_date < app.workspace_day(p_workspace_id)
    then 'overdue' when i.status = 'paid' and n.amount >= i.total then 'credited' else i.status end as status) s
  where p_status is null or s.status = p_status
  order by i.issue_date desc, i.invoice_number desc limit least(p_limit, 1000)
$$;

select app.offer('public.juriva_invoices(uuid,uuid,text,int)', 'authenticated');

create or replace function app.juriva_tell_of_invoice() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_row constant jsonb := to_jsonb(new);
  v_is_invoice constant boolean := tg_table_name = 'ledgra_invoices';
  v_invoice constant uuid := v_row ->> case when v_is_invoice then 'id' else 'invoice_id' end;
begin
  perform app.happened(m, case when v_is_invoice then 'invoice_' || (v_row ->> 'status')
    when v_row ->> 'credit_note_id' is not null then 'invoice_credited' else 'payment_received' end,
    p_details => jsonb_build_object('message', (select invoice_number from public.ledgra_invoices where id = v_invoice)))
  from public.juriva_matters m
  where project_id in (select project_id from public.ledgra_invoice_lines where invoice_id = v_invoice);
  return null;
end $$;

create or replace function public.juriva_matter_states(p_ids uuid[])
returns table (matter_id uuid, next_title text, next_on date, late int, done int, steps int, documents int)
language sql stable set search_path = '' as $$
  select m.id, n.title, n.starts_on, e.late, e.done, e.steps, (select count(*)::int from public.juriva_documents d where d.matter_id = m.id)
  from public.juriva_matters m
  -- What closing a matter settled is neither late nor still to come.
  cross join lateral (select case when m.status = 'closed' then m.closed_on::timestamp else '-infinity' end as settled_at) s
  left join lateral (
    select title, starts_on from public.juriva_events
    where matter_id = m.id and done_at is null and due_at >= now() and created_at >= s.settled_at at time zone zone order by due_at, id limit 1) n on true
  left join lateral (
    select count(*) filter (where done_at is null and due_at < now() and created_at >= s.settled_at at time zone zone)::int as late,
      count(*) filter (where event_type = 'milestone' and done_at is not null)::int as done,
      count(*) filter (where event_type = 'milestone')::int as steps
    from public.juriva_events where matter_id = m.id) e on true
  where m.id = any (p_ids[:500])
$$;

select app.offer('public.juriva_matter_states(uuid[])', 'authenticated');

create or replace function app.juriva_add_message(p_thread public.juriva_threads, p_message jsonb) returns public.juriva_messages
language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_messages;
  v_people uuid[];
begin
  insert into public.juriva_messages (workspace_id, thread_id, sender_id, sender_name, sender_email, body, earlier, files, mail_id)
  values (p_thread.workspace_id, p_thread.id, (p_message ->> 'sender_id')::uuid, left(coalesce(p_message ->> 'sender_name', 'Unknown'), 300),
    left(p_message ->> 'sender_email', 320), left(coalesce(nullif(trim(p_message ->> 'body', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_message ->> 'earlier', ''), 100000), app.list(p_message -> 'files'), left(nullif(p_message ->> 'mail_id', ''), 500))
  on conflict (thread_id, mail_id) do nothing returning * into v;
  if v.id is null then return v; end if;
  update public.juriva_threads set last_message = left(v.body, 300), last_at = v.created_at, last_by = v.sender_id where id = p_thread.id;
  -- Whoever has put the conversation away finds it in the inbox again.
  update public.juriva_thread_marks set is_archived = false where thread_id = p_thread.id and is_archived and user_id is distinct from v.sender_id;
  select array_agg(user_id) into v_people from (
    select unnest(p_thread.participants || p_thread.created_by) as user_id union select unnest(app.people_named(p_thread.workspace_id, v.body))) p;
  -- What comes from outside is for whoever has the matter by now. Where nobody of them is left, whoever runs the workspace answers.
  if v.sender_id is null then
    v_people := v_people || app.juriva_first_here(p_thread.workspace_id,
      variadic (select responsible_id from public.juriva_matters where id = p_thread.matter_id) || v_people);
  end if;
  perform app.notify(p_thread, 'message', v_people, jsonb_build_object('notice', format('%s wrote: %s', v.sender_name, p_thread.subject), 'message', left(v.body, 300)));
  -- The log says who wrote and when. The words stay in the conversation.
  perform app.happened(p_thread, 'written', p_details => jsonb_build_object('by', v.sender_name));
  return v;
end $$;

create or replace function app.juriva_shown_matter(p_matter public.juriva_matters) returns jsonb
language sql stable security definer set search_path = '' as $$
  with steps as (select title, done_at, starts_on, position, created_at from public.juriva_events where matter_id = p_matter.id and event_type = 'milestone' and for_client)
  select jsonb_build_object(
    'id', p_matter.id, 'title', p_matter.title, 'number', p_matter.matter_number, 'practice', p_matter.practice_area, 'status', p_matter.status,
    'attorney', app.person_label(p_matter.responsible_id), 'description', coalesce(p_matter.client_summary, ''),
    'progress', (select case when p_matter.status = 'closed' then 100 else coalesce(round(100.0 * count(done_at) / nullif(count(*), 0)), 0) end from steps),
    'milestones', (select coalesce(jsonb_agg(jsonb_build_object('label', title, 'done', done_at is not null) order by position, starts_on, created_at), '[]') from steps),
    'nextDeadline', (select starts_on from public.juriva_events
      where matter_id = p_matter.id and for_client and done_at is null and due_at > now()
        and (p_matter.status <> 'closed' or created_at >= p_matter.closed_on::timestamp at time zone zone) order by due_at, id limit 1),
    'lastUpdate', greatest(p_matter.updated_at, (select max(updated_at) from public.juriva_events where matter_id = p_matter.id and for_client)))
$$;

create or replace function app.juriva_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.juriva_matters;
  v_known jsonb;
begin
  select * into v from public.juriva_matters where id = p_record_id;
  v_known := to_jsonb(v) || p_details;
  case p_action
    when 'set_status' then perform app.change_by_rule('public.juriva_matters', p_record_id, jsonb_build_object('status', p_settings ->> 'status'));
    when 'send_notification' then
      -- The log tells of it as well: otherwise nobody could see that this rule ran.
      perform app.happened(v, 'reminded', array[app.juriva_first_here(v.workspace_id, v.responsible_id, v.created_by)],
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'add_deadline', 'add_milestone' then
      insert into public.juriva_events (workspace_id, matter_id, event_type, title, starts_on, owner_id, for_client)
      values (v.workspace_id, v.id, case p_action when 'add_deadline' then 'deadline' else 'milestone' end, app.filled(p_settings ->> 'title', v_known),
        app.workspace_day(v.workspace_id) + coalesce(app.whole(p_settings ->> 'days'), 0), v.responsible_id, p_action = 'add_milestone');
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function public.start_patternly_run(p_template_id uuid, p_workspace_id uuid, p_run jsonb, p_rows jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_template public.patternly_templates;
  v_run public.patternly_bulk_runs;
  v_rows constant int := jsonb_array_length(app.list(p_rows));
begin
  select * into v_template from public.patternly_templates where id = p_template_id and (workspace_id = p_workspace_id or is_standard);
  if v_template.id is null or not app.may_send(p_workspace_id, v_template.is_personal) then
    raise exception 'You can’t make documents of this template here.' using errcode = '42501';
  elsif v_rows = 0 then raise exception 'There are no rows to make documents of.' using errcode = 'PT422';
  elsif v_rows > 5000 then raise exception 'At most 5,000 documents can be made at once. Split the list.' using errcode = 'PT413'; end if;
  insert into public.patternly_bulk_runs (workspace_id, template_id, template_version, template_title, source_filename, output_format, language,
    jurisdiction_codes, column_mapping, body_tiptap, variables, notation, is_personal, total_rows, created_by)
  values (p_workspace_id, v_template.id, v_template.version, v_template.title, p_run ->> 'source_filename', p_run ->> 'output_format',
    v_template.primary_language, v_template.jurisdiction_codes, coalesce(p_run -> 'column_mapping', '{}'), v_template.body_tiptap,
    app.patternly_own_variables(v_template), coalesce(p_run -> 'notation', '{}'), v_template.is_personal, v_rows, auth.uid())
  returning * into v_run;
  insert into public.patternly_bulk_run_items (bulk_run_id, row_index, row_data, context_values, document_title)
  select v_run.id, coalesce(app.whole(r ->> 'row'), n), coalesce(r -> 'row_data', '{}'), coalesce(r -> 'context_values', '{}'),
    left(coalesce(nullif(trim(r ->> 'document_title'), ''), v_template.title), 500)
  from jsonb_array_elements(p_rows) with ordinality e (r, n);
  perform public.schedule_work('patternly-run', jsonb_build_object('run_id', v_run.id, 'lane', v_run.id));
  return v_run.id;
end $$;

select app.offer('public.start_patternly_run(uuid,uuid,jsonb,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger tell_matters after insert on public.ledgra_credit_uses for each row
  when (new.invoice_id is not null) execute function app.juriva_tell_of_invoice();
