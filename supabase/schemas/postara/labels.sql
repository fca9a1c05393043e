-- A thread's row names its labels, so that lists need no second question.
create or replace function app.postara_name_labels(p_threads uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.postara_threads t set labels = n.labels from (
    select i as id, coalesce(array_agg(l.name order by l.name) filter (where l.id is not null), '{}') as labels
    from unnest(p_threads) i left join public.postara_thread_labels k on k.thread_id = i left join public.postara_labels l on l.id = k.label_id group by i
  ) n where t.id = n.id and t.labels <> n.labels
$$;

create or replace function app.postara_labels_changed() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.postara_name_labels(array(select distinct thread_id from changed));
  return null;
end $$;

-- A new name is that of its threads and filters, too, and labels below it stay there.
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

-- Puts a label on threads or takes it off. Gmail, which knows labels, is told.
create or replace function public.postara_label(p_account_id uuid, p_label_id uuid, p_threads uuid[], p_op text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_threads constant uuid[] := app.postara_threads_for(p_account_id, 'organize', p_threads);
begin
  if p_op = 'apply' then
    insert into public.postara_thread_labels (account_id, thread_id, label_id) select p_account_id, t, p_label_id from unnest(v_threads) t on conflict do nothing;
  else
    delete from public.postara_thread_labels where account_id = p_account_id and label_id = p_label_id and thread_id = any (v_threads);
  end if;
  insert into public.postara_changes (message_id, what, account_id, wanted)
  select m.id, 'label ' || l.name, p_account_id, (p_op = 'apply')::text
  from public.postara_messages m join public.postara_labels l on l.id = p_label_id and l.account_id = p_account_id
  join public.postara_accounts a on a.id = p_account_id and a.provider = 'google'
  where m.thread_id = any (v_threads)
  on conflict (message_id, what) do update set wanted = excluded.wanted, tries = 0, changed_at = clock_timestamp();
  if found then perform app.postara_look_at(p_account_id, now()); end if;
end $$;
select app.offer('public.postara_label(uuid,uuid,uuid[],text)', 'authenticated');

-- One signature at most is the one that letters begin with.
create or replace function app.postara_one_default() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.postara_signatures set is_default = false where account_id = new.account_id and id <> new.id and is_default;
  return new;
end $$;
