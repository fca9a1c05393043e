-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.postara_label_renamed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_labels set name = new.name || substr(name, length(old.name) + 1)
  where account_id = new.account_id and starts_with(lower(name), lower(old.name) || '/') and id <> new.id;
  perform app.postara_name_labels(array(select thread_id from public.postara_thread_labels where label_id = new.id));
  update public.postara_filters f set actions = (
    select jsonb_agg(case when a ->> 'type' = 'label' and lower(trim(a ->> 'value')) = lower(old.name) then a || jsonb_build_object('value', new.name) else a end order by n)
    from jsonb_array_elements(f.actions) with ordinality e (a, n))
  where account_id = new.account_id and exists (
    select from jsonb_array_elements(f.actions) a where a ->> 'type' = 'label' and lower(trim(a ->> 'value')) = lower(old.name));
  return null;
end $$;

create or replace function app.postara_query(p_text text) returns tsquery language plpgsql immutable set search_path = '' as $$
declare
  v_part text[];
  v_query tsquery := '';
  v_next tsquery;
  v_word text;
begin
  for v_part in select regexp_matches(left(p_text, 500), '"([^"]+)"|([^\s"]+)', 'g') loop
    v_next := '';
    if v_part[1] is not null or app.postara_runs_on(v_part[2]) then v_next := phraseto_tsquery('simple', app.postara_plain(coalesce(v_part[1], v_part[2])));
    else
      for v_word in select w from regexp_split_to_table(trim(app.postara_plain(v_part[2])), '\s+') w where w <> '' loop
        v_next := v_next && to_tsquery('simple', '''' || v_word || ''':*');
      end loop;
    end if;
    v_query := v_query && v_next;
  end loop;
  return v_query;
end $$;

create or replace function app.postara_runs_on(p_text text) returns boolean language sql immutable set search_path = '' as $$
  select octet_length(p_text) > length(p_text) and p_text ~ '[ぁ-ヿ㐀-䶿一-鿿ก-๛]'
$$;

create or replace function app.postara_plain(p_text text) returns text language sql immutable set search_path = '' as $$
  select case when app.postara_runs_on(t) then regexp_replace(t, '([ぁ-ヿ㐀-䶿一-鿿ก-๛])', ' \1 ', 'g') else t end
  from translate(app.search_form(p_text), '@._-/:+=&?#%\''’<>()', '                  ') t
$$;

create or replace function app.postara_names(m public.postara_messages) returns text language sql immutable set search_path = '' as $$
  select concat_ws(' ', m.from_name, array_to_string(m.people, ' '), (select string_agg(p ->> 'name', ' ') from jsonb_array_elements(m."to" || m.cc) p),
    (select string_agg(a ->> 'filename', ' ') from jsonb_array_elements(m.attachments) a))
$$;

create or replace function app.postara_keep_mail(
  p_account_id uuid, p_own text, p_box text, v jsonb, out id uuid, out thread_id uuid, out is_new boolean
) language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare
  v_people text[];
  v_names text;
  v_is_sent constant boolean := lower(v ->> 'from_email') = p_own or p_box = 'sent';
begin
  select m.id, m.thread_id, false into id, thread_id, is_new from public.postara_messages m
  where m.account_id = p_account_id and m.mail_key = md5(v ->> 'mail_id')::uuid;
  if found then return; end if;
  is_new := true;
  thread_id := app.postara_thread_for(p_account_id, array(select jsonb_array_elements_text(v -> 'answers')) || (v ->> 'mail_id'));
  select coalesce(array_agg(email order by n), '{}'), string_agg(concat_ws(' ', email, name), ' ') into v_people, v_names from (
    select email, min(n) as n, min(name) as name from (
      select lower(v ->> 'from_email') as email, 0 as n, v ->> 'from_name' as name
      union all
      select lower(e.p ->> 'email'), e.o, e.p ->> 'name'
      from jsonb_array_elements((v -> 'to') || (v -> 'cc') || (v -> 'bcc')) with ordinality e (p, o)
    ) a where email <> p_own and email like '%@%' group by email
  ) p;
  insert into public.postara_messages as m (account_id, thread_id, mail_id, answers, subject, from_email, from_name, "to", cc, bcc, reply_to, people,
    sent_at, snippet, body_text, attachments, size_bytes, is_read, is_starred, is_sent, is_automatic, is_urgent, is_forwarded, is_private,
    category, leave_link, box, words)
  values (p_account_id, thread_id, v ->> 'mail_id', array(select jsonb_array_elements_text(v -> 'answers')), v ->> 'subject',
    v ->> 'from_email', v ->> 'from_name', v -> 'to', v -> 'cc', v -> 'bcc', v -> 'reply_to', v_people[1:100],
    least((v ->> 'sent_at')::timestamptz, now()), v ->> 'snippet', v ->> 'body_text', v -> 'attachments', (v ->> 'size_bytes')::bigint,
    (v ->> 'is_read')::boolean, (v ->> 'is_starred')::boolean, v_is_sent, (v ->> 'is_automatic')::boolean, (v ->> 'is_urgent')::boolean,
    (v ->> 'is_forwarded')::boolean, (v ->> 'is_private')::boolean, v ->> 'category', v ->> 'leave_link', p_box,
    app.postara_words(v ->> 'subject', concat_ws(' ', v_names, (select string_agg(a ->> 'filename', ' ') from jsonb_array_elements(v -> 'attachments') a)),
      v ->> 'body_text'))
  returning m.id into id;
end $$;

create or replace function public.postara_keep_texts(p_texts jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare v_threads uuid[];
begin
  with kept as (
    update public.postara_messages m set body_text = t.text, snippet = t.snippet, is_private = m.is_private or t.is_private,
      words = app.postara_words(m.subject, app.postara_names(m), t.text)
    from jsonb_to_recordset(p_texts) t (id uuid, text text, snippet text, is_private boolean)
    where m.id = t.id returning m.thread_id
  ) select array_agg(distinct thread_id) into v_threads from kept;
  if v_threads is not null then perform app.postara_sum_up(v_threads); end if;
end $$;

select app.offer('public.postara_keep_texts(jsonb)', 'service_role');

create or replace function app.postara_step_removed() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_next_id constant uuid := (
  select id from public.postara_sequence_steps where sequence_id = old.sequence_id and step_order > old.step_order order by step_order, id limit 1);
begin
  update public.postara_sequence_enrollments set step_id = v_next_id, woken = null, tries = 0,
    next_run_at = case when v_next_id is not null then now() end, status = case when v_next_id is null then 'completed' else status end
  where sequence_id = old.sequence_id and step_id = old.id and status in ('pending', 'running');
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

-- What is here already can be found in the same way.
update public.postara_messages m set words = app.postara_words(m.subject, app.postara_names(m), m.body_text)
where m.attachments <> '[]' or app.postara_runs_on(concat(m.subject, m.from_name, m.body_text));

create trigger goes_on after delete on public.postara_sequence_steps for each row execute function app.postara_step_removed();
